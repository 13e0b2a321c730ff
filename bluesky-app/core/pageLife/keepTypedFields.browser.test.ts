import { expect, test } from "vitest";
import { keepTypedFields } from "./keepTypedFields.ts";

test("no field is one that Safari empties when its user comes back", () => {
  keepTypedFields();
  document.body.innerHTML =
    '<form autocomplete="off"><input autocomplete="off"><input autocomplete="name"></form>';
  const read = () =>
    [...document.querySelectorAll("form, input")].map((element) => element.getAttribute("autocomplete"));
  window.dispatchEvent(new Event("pagehide"));
  expect(read()).toEqual(["on", "on", "name"]);
  window.dispatchEvent(new Event("pageshow"));
  expect(read()).toEqual(["off", "off", "name"]);
});
