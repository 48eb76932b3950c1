import type { FunctionArgs, FunctionReference, FunctionReturnType } from "convex/server";
import { convex } from "./backend-client";

interface Following<Result> {
  /** Called with each result, beginning with the cached one. Return true to stop following. */
  tell: (result: Result) => boolean;
  /** The query has failed, for example because the record was given to another member. */
  onFailure?: () => void;
}

/** Follows a query in the background, whichever page the member opens. Returns a function that stops it. */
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
      // If the error were thrown on, the other queries in the same message wouldn't reach their screens.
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
