/*
 * Checks that AddField puts a text back when saving gives undefined or false, and leaves the field
 * empty when it gives true.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { AddField } from "./AddField.tsx";

test("what could not be saved can be tried again", async () => {
  // Nobody was logged in, then no relay took it.
  const save = vi.fn(async (_text: string): Promise<boolean | undefined> => true);
  // Used up in this order by the first two calls; the third falls back to true.
  save.mockResolvedValueOnce(undefined).mockResolvedValueOnce(false);
  await render(<AddField placeholder="Relay" onAdd={save} />);
  const field = page.getByPlaceholder("Relay");
  await field.fill("wss://relay.example/inbox");
  const left = ["wss://relay.example/inbox", "wss://relay.example/inbox", ""];
  // Nothing is typed between the tries, so the second and third need the text that came back.
  for (const [tries, text] of left.entries()) {
    await userEvent.keyboard("{Enter}");
    await expect.poll(() => save.mock.calls.length).toBe(tries + 1);
    await expect.element(page.getByRole("button", { name: "Add" })).toHaveAttribute("aria-busy", "false");
    await expect.element(field).toHaveValue(text);
  }
});
