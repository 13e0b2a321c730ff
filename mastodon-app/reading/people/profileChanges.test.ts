/*
 * Checks that getProfileChanges reports just what differs between a stored profile and the
 * submitted form. Each case lays a few typed values over an untouched form and compares the
 * resulting changes.
 */
import { expect, test } from "vitest";
import { getProfileChanges, type Profile } from "./profileChanges.ts";

/**
 * The line end "\r\n" and the space after "Two" are there on purpose: a form gives back "\n" and
 * the fields are trimmed, and neither may count as a change.
 */
const profile: Profile = {
  displayName: "Juno",
  note: "Counts gulls.\r\nMends nets.",
  avatar: "https://a.example/juno.png",
  header: null,
  fields: [{ name: "Boots", value: "Two " }],
  descriptions: { avatar: "A tern", header: "" },
};
/** As the form stands when nobody has touched it */
const untouched = {
  display_name: "Juno",
  note: "Counts gulls.\nMends nets.",
  avatar_description: "A tern",
  "fields_attributes[0][name]": "Boots",
  "fields_attributes[0][value]": "Two ",
};

test.each<[string, Record<string, string | undefined>, object]>([
  ["nothing", {}, {}],
  ["the name", { display_name: "Juno K." }, { displayName: "Juno K." }],
  ["a picture's description, by emptying it", { avatar_description: "" }, { avatarDescription: "" }],
  [
    "the only field, by deleting it",
    { "fields_attributes[0][name]": undefined, "fields_attributes[0][value]": undefined },
    { fieldsAttributes: [{ name: "", value: "" }] },
  ],
  [
    "a field behind one without words",
    {
      "fields_attributes[0][name]": " ",
      "fields_attributes[1][name]": "Nets",
      "fields_attributes[1][value]": "Nine",
    },
    { fieldsAttributes: [{ name: "Nets", value: "Nine" }] },
  ],
])("a save sends only what was changed: %s", (_, typed, changes) => {
  const data = new FormData();
  for (const [name, text] of Object.entries({ ...untouched, ...typed })) {
    // An undefined value leaves the key out altogether, as a deleted row does; an empty string
    // stays in as emptied text.
    if (text !== undefined) data.set(name, text);
  }
  expect(getProfileChanges(profile, data)).toEqual(changes);
});
