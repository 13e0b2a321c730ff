import { expect, test } from "vitest";
import { readReason } from "./readReason.ts";

test.each([
  ["ERROR: auth-required: who are you?", "auth-required: who are you?"],
  ["error:Rate-Limited: slow down", "rate-limited: slow down"],
  ["auth-required", "auth-required"],
  ["ERROR: bad req: unknown filter", "error: bad req: unknown filter"],
  ["Invalid date", "Invalid date"],
  [undefined, ""],
  ["m".repeat(600), "m".repeat(500)],
])("%s", (text, reason) => expect(readReason(text)).toBe(reason));
