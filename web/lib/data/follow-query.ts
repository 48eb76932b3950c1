import type { FunctionArgs, FunctionReference, FunctionReturnType } from "convex/server";
import { convex } from "./backend-client";

interface Following<Result> {
  /** Gets each result, the known one at once. True once there is nothing more to tell. */
  tell: (result: Result) => boolean;
  /** The query has failed: the record may have gone to somebody else. */
  onFailure?: () => void;
}

/** Follows something that goes on in the background, wherever the member is meanwhile. Gives the way to end it earlier. */
export function followQuery<Query extends FunctionReference<"query">>(
  query: Query,
  args: FunctionArgs<Query>,
  { tell, onFailure }: Following<FunctionReturnType<Query>>,
): () => void {
  const watch = convex.watchQuery(query, args);
  const look = () => {
    let result: FunctionReturnType<Query> | undefined;
    try {
      result = watch.localQueryResult();
    } catch {
      // Thrown on, it would keep all that follows in the same message from its readers: their screens would stand still.
      stop();
      onFailure?.();
      return;
    }
    if (result !== undefined && tell(result)) stop();
  };
  const stop = watch.onUpdate(look);
  look();
  return stop;
}
