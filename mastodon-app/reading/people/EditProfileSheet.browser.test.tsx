/*
 * Checks the profile sheet in a browser against a stubbed server: adding a field, saving, and
 * bringing back what was typed when the page ended. Each test stores one account, stubs the
 * answers, draws the sheet and works it through its labels and buttons. The last two keep the
 * server's profile in a variable and change it between endPage and the next drawing, which plays
 * the part of another device.
 */
import { afterEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { stubServer } from "../../core/api/testServer.ts";
import { clearPage, draw, endPage } from "../../core/kit/testPage.tsx";
import { createAccount } from "../../core/storage/testStorage.ts";
import { EditProfileSheet } from "./EditProfileSheet.tsx";

afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
});

it("a new field takes the letters at once, also the last one that the server allows", async () => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  // Three fields and the added one make four, the sheet's fallback limit, so the button that was
  // clicked goes away together with its focus.
  const fields = [1, 2, 3].map((name) => ({ name: String(name), value: "x" }));
  stubServer(() => ({ id: "1", display_name: "Oda", source: { note: "", fields } }));
  draw(<EditProfileSheet onClose={() => {}} />);
  await page.getByRole("button", { name: "Add field" }).click();
  // The sheet moves the focus in a timeout, so typing has to wait for it or the letters would miss
  // the field.
  await expect.poll(() => document.activeElement?.localName).toBe("input");
  await userEvent.keyboard("Boat");
  await expect.element(page.getByLabelText("Label").last()).toHaveValue("Boat");
});

it("somebody without a name can save their profile on a server that sends null for it", async () => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  const requests = stubServer(() => ({ id: "1", display_name: null, source: { note: null } }));
  const onClose = vi.fn();
  draw(<EditProfileSheet onClose={onClose} />);
  await page.getByLabelText("Bio").fill("Rows a boat");
  await page.getByRole("button", { name: "Save" }).click();
  await expect.poll(() => onClose.mock.calls).toHaveLength(1);
  expect(requests.at(-1)).toMatchObject({ method: "PATCH" });
});

it("what was typed when a phone ended the page comes back, and takes nothing from what another device has changed", async () => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  const field = (name: string) => ({ name, value: "x" });
  // The stub reads this variable at each request, so giving it a new value changes what the next
  // drawing loads.
  let source = { note: "Rows a boat", fields: [field("Boat")] };
  stubServer(() => ({ id: "1", display_name: "Oda", source }));
  const open = () => draw(<EditProfileSheet onClose={() => {}} />);
  open();
  await page.getByLabelText("Name").fill("Oda B.");
  endPage();
  source = { note: "Sails", fields: [field("Ship"), field("Harbour")] };
  open();
  await expect.element(page.getByLabelText("Name")).toHaveValue("Oda B.");
  // The bio wasn't touched before the end, so the server's new text wins over the one seen
  // earlier.
  await expect.element(page.getByLabelText("Bio")).toHaveValue("Sails");
  const labels = page.getByLabelText("Label").elements() as HTMLInputElement[];
  expect(labels.map(({ value }) => value)).toEqual(["Ship", "Harbour"]);
});

it("what was being changed here and on another device at once is there in both versions, also after a second end", async () => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  const field = (name: string) => ({ name, value: "x" });
  let source = { note: "Rows a boat", fields: [field("Boat"), field("Pier")] };
  stubServer(() => ({ id: "1", display_name: "Oda", source }));
  const open = () => draw(<EditProfileSheet onClose={() => {}} />);
  open();
  // Makes 410 characters. With the 139 from elsewhere and the line break that is 550, more than
  // the fallback limit of 500, and still nothing may be cut.
  const written = `${"Rows a boat, often. ".repeat(20)}Every day.`;
  await page.getByLabelText("Bio").fill(written);
  await page.getByLabelText("Label").first().fill("Big boat");
  endPage();
  const elsewhere = "Sails. ".repeat(20).trim();
  source = { note: elsewhere, fields: [field("Boat"), field("Harbour")] };
  // The second round starts from texts that were already joined, and must not join them once more.
  for (let end = 0; end < 2; end++) {
    open();
    await expect.element(page.getByLabelText("Bio")).toHaveValue(`${elsewhere}\n${written}`);
    const labels = page.getByLabelText("Label").elements() as HTMLInputElement[];
    // "Boat" had been seen before the end and isn't added again; "Harbour" is new and goes below
    // the two rows that were being edited.
    expect(labels.map(({ value }) => value)).toEqual(["Big boat", "Pier", "Harbour"]);
    endPage();
  }
});
