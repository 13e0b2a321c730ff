import { MastoHttpError } from "masto";
import { expect, test } from "vitest";
import { getReason } from "./getReason.ts";

test.each([
  ["its own words for a refusal", 422, "Text can't be blank", "Text can't be blank"],
  ["its own words without the name of the status", 403, "Forbidden: wait for approval", "wait for approval"],
  ["nothing of a fault inside it", 500, "NoMethodError: undefined method", undefined],
  ["when to come back", 429, "Throttled", "Your server has had too many requests. Try again in 2 minutes."],
  ["that something has gone", 404, "Record not found", "It doesn't exist, or only some people may see it."],
  ["that it has no such request", 404, "HTTP 404", "Your server can't do this."],
])("a server tells %s (%i)", (_name, statusCode, message, expected) => {
  const cause = new Response("", { headers: { "Retry-After": "90" } });
  expect(getReason(new MastoHttpError({ statusCode, message }, { cause }))).toBe(expected);
});
