import type { BlueskyNetwork } from "../../practice/bluesky/index.ts";
import { getClient } from "../../tools/flow.ts";

/** The practice network that the flows of this run use. */
export const getNetwork = () => getClient<BlueskyNetwork>();
