/*
 * Checks how typed edits are merged into the stored content of a profile, and which faulty field
 * is named first. The first table compares the whole merged content, so it covers both what
 * changes and what must stay. The second lays edits over the fields of a bare profile and looks
 * only at the field, not at the wording of the fault.
 */
import { expect, test } from "vitest";
import { createBareProfile, parseProfile } from "../../services/events/profile.ts";
import { applyProfileEdits, findFault, getProfileFields, type ProfileFields } from "./profileFields.ts";

const PUBKEY = "a".repeat(64);

function apply(content: Record<string, unknown>, edits: Partial<ProfileFields>) {
  const event = { pubkey: PUBKEY, content: JSON.stringify(content), created_at: 0, tags: [] };
  return applyProfileEdits(content, getProfileFields(parseProfile(event)), edits);
}

/**
 * The merge writes these five members even if the content lacks them, so the expected results
 * start from empty strings. The Lightning and `sp` members aren't among them, as they are touched
 * only when edited.
 */
const EMPTY = { about: "", website: "", nip05: "", banner: "", picture: "" };
const names = (name: string) => ({ display_name: name, displayName: name, name });

test.each<{
  name: string;
  content: Record<string, unknown>;
  edits: Partial<ProfileFields>;
  saved: Record<string, unknown>;
}>([
  {
    name: "what other clients have written, and a short name, stay when something else is changed",
    content: {
      name: "kit",
      display_name: "Kit Moss",
      bot: true,
      pronouns: ["they"],
      website: "matrix.to/#/@kit:moss.example",
      lud16: "LNURL1X",
      sp: "",
    },
    edits: { about: " hello " },
    saved: {
      ...EMPTY,
      name: "kit",
      display_name: "Kit Moss",
      displayName: "Kit Moss",
      bot: true,
      pronouns: ["they"],
      website: "matrix.to/#/@kit:moss.example",
      lud16: "LNURL1X",
      sp: "",
      about: "hello",
    },
  },
  {
    name: "a new name stands wherever clients look for one",
    content: { name: "kit", display_name: "Kit Moss" },
    edits: { name: "Kit " },
    saved: { ...EMPTY, ...names("Kit") },
  },
  {
    name: "who had only an address is called by it from now on",
    content: { nip05: "kit@moss.example" },
    edits: { website: "moss.example" },
    saved: { ...EMPTY, ...names("kit"), nip05: "kit@moss.example", website: "https://moss.example/" },
  },
  {
    name: "an emptied address takes the code beside it along: nobody is paid there any more",
    content: { ...EMPTY, ...names("Kit"), lud16: "kit@moss.example", lud06: "lnurl1x", sp: "sp1x" },
    edits: { lightningAddress: " ", sp: "" },
    saved: { ...EMPTY, ...names("Kit") },
  },
  {
    name: "a code takes the place of the address that would go before it",
    content: { ...EMPTY, ...names("Kit"), lud16: "kit@moss.example" },
    edits: { lightningAddress: "LNURL1Y " },
    saved: { ...EMPTY, ...names("Kit"), lud06: "lnurl1y" },
  },
])("$name", ({ content, edits, saved }) => {
  // Compares all members, so a `lud06` or `sp` that should have gone fails the test if its value
  // is still there.
  expect(apply(content, edits)).toEqual(saved);
});

// Fields are checked in the order nip05, lightningAddress, sp. The first row has two faults and
// names the earlier one; with that repaired, the second row names the next. Spaces around a value
// don't count, and blank fields are no fault.
test.each<[Partial<ProfileFields>, keyof ProfileFields | undefined]>([
  [{ nip05: "kit@moss", lightningAddress: "nonsense" }, "nip05"],
  [{ nip05: "kit@moss.example ", lightningAddress: "nonsense" }, "lightningAddress"],
  [{ lightningAddress: " kit@moss.example ", sp: "bc1q" }, "sp"],
  [{ lightningAddress: " LNURL1X", sp: "sp1x" }, undefined],
  [{ nip05: " ", lightningAddress: "" }, undefined],
])("in %o the first fault is in %s", (edits, field) => {
  const fields = { ...getProfileFields(createBareProfile(PUBKEY)), ...edits };
  expect(findFault(fields)?.field).toBe(field);
});
