/*
 * Checks in a real browser which way the text of inputs runs on a right-to-left page, by the
 * computed style.
 */
import { expect, onTestFinished, test } from "vitest";
import { render } from "vitest-browser-react";
import { Input } from "../../ui/controls/TextFields.tsx";
import { TextField } from "./TextField.tsx";

test("keys and addresses run from left to right in an Arabic interface, hints in its own direction", async () => {
  document.documentElement.dir = "rtl";
  // Registered before rendering, so the shared document loses the attribute even when a check
  // fails.
  onTestFinished(() => document.documentElement.removeAttribute("dir"));
  const { getByRole } = await render(
    <>
      <TextField label="key" value="nsec1ptk2t82tvq7hjx99vv5j4njekrdk54" readOnly />
      <TextField label="signer" value="" placeholder="bunker://..." inputMode="url" />
      <Input aria-label="name" inputMode="email" value="_@saa.example" readOnly />
      <TextField label="password" value="" placeholder="كلمة المرور" />
    </>,
  );
  const directions = getByRole("textbox")
    .elements()
    .map((field) => getComputedStyle(field).direction);
  // In the order of rendering; the last one is empty and has an Arabic hint.
  expect(directions).toEqual(["ltr", "ltr", "ltr", "rtl"]);
});
