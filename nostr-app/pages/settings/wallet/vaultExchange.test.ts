/*
 * Checks that `addVaultAddress` fills in a vault's address, returns undefined where a `lud16` or
 * `lud06` already stands, and throws for text that is no address.
 */
import { expect, test } from "vitest";
import { addVaultAddress } from "./vaultExchange.ts";

const ADDRESS = "kit@vault.example";

// An empty `lud16` counts as none and is filled, while a `nip05` that stands is kept.
test.each([
  { profile: {}, saved: { lud16: ADDRESS, nip05: ADDRESS } },
  {
    profile: { name: "Kit", nip05: "kit@moss.example", lud16: "" },
    saved: { name: "Kit", nip05: "kit@moss.example", lud16: ADDRESS },
  },
  { profile: { lud16: "kit@purse.example" }, saved: undefined },
  { profile: { lud06: "lnurl1x" }, saved: undefined },
])("a vault's address goes into $profile only where no other one stands", ({ profile, saved }) => {
  expect(addVaultAddress(profile, ADDRESS)).toEqual(saved);
});

test("what is no address is not published", () => {
  expect(() => addVaultAddress({}, "kit")).toThrow("Invalid Lightning Address");
});
