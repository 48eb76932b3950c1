import { debounce, useQueryState } from "nuqs";
import { meetingsSearchParams } from "../meetings-params";

/**
 * The search text in the address. It changes when the member pauses, so that a screen isn't prepared for each letter.
 */
export const useMeetingsSearch = () =>
  useQueryState("q", meetingsSearchParams.q.withOptions({ shallow: false, limitUrlUpdates: debounce(300) }));
