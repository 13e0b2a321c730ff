import { useState } from "react";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { useFieldSavedOnLeaving } from "./useFieldSavedOnLeaving.ts";

interface FieldProps {
  label: string;
  stored: string;
  save: (text: string) => void;
}

const Field = ({ label, stored, save }: FieldProps) => (
  <input aria-label={label} {...useFieldSavedOnLeaving(stored, save)} />
);

function Pages({ names }: { names: string[] }) {
  const [stored, save] = useState("1000");
  return (
    <>
      {names.map((name) => (
        <Field key={name} label={name} stored={stored} save={save} />
      ))}
      <output>{stored}</output>
    </>
  );
}

test("what was typed is saved when its page goes, and an older copy of the page brings nothing back", async () => {
  const { rerender } = await render(<Pages names={["older", "newer"]} />);
  await userEvent.fill(page.getByRole("textbox", { name: "newer" }), "21");
  await rerender(<Pages names={["older"]} />);
  await expect.element(page.getByRole("status")).toHaveTextContent("21");
  await expect.element(page.getByRole("textbox")).toHaveValue("21");
  await rerender(<Pages names={[]} />);
  await new Promise(requestAnimationFrame);
  await expect.element(page.getByRole("status")).toHaveTextContent("21");
});
