import { expect, test } from "vitest";
import { parseWholeNumber } from "./parseWholeNumber.ts";

test.each([
  ["2107 sats", 2107],
  ["۲۱۰۷", 2107],
  ["٢١٠٧", 2107],
  ["0२१०७", 2107],
  ["２１０７", 2107],
  ["sats", Number.NaN],
])("%s is %i", (text, number) => expect(parseWholeNumber(text)).toBe(number));
