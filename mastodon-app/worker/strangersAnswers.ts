import type { RouteMatchCallback, WorkboxPlugin } from "workbox-core/types.js";
import { limitAnswer } from "../core/util/limitAnswer.ts";

const LONGEST_ANSWER = 1_000_000;

/**
 * What an account asks its own server. A stranger's server could send without an end, and of what is to be kept the browser
 * takes in all that comes, however little the page reads.
 */
export const asksOwnServer =
  (address: RegExp): RouteMatchCallback =>
  ({ request, url }) =>
    request.headers.has("authorization") && address.test(url.href);

/** Hands on, and keeps, only what has come whole. A refusal is an answer, too: the page needn't ask again. */
export const limitStrangers: WorkboxPlugin = {
  fetchDidSucceed: ({ response }) => limitAnswer(response, LONGEST_ANSWER),
};
