import { expect, it } from "vitest";
import { catalogRuntime } from "../i18n/catalogRuntime.ts";
import { formatBytes, formatUnit, shortenNumber } from "./numbers.ts";

it("never promises more than there is", () => {
  catalogRuntime.activate("en");
  expect([999, 1999, 1_250_000].map(shortenNumber)).toEqual(["999", "1.9K", "1.2M"]);
  expect([1, 2_500_000, 4e16].map(formatBytes)).toEqual(["1 byte", "2.5 MB", "40 PB"]);
  expect(formatUnit(16, "megabyte")()).toBe("16 megabytes");
});
