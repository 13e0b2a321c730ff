import { expect, test } from "vitest";
import { RelayControl } from "../../practice/nostr/control.ts";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { createKey, finalizeEvent } from "../../practice/nostr/signing.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import { getPerson } from "./accountSamples.ts";

const { urls } = getClient<NostrNetwork>();
const { ordinary, second, third } = urls.relays;
const relays = [ordinary, second, third].map((url = "") => new RelayControl(url));

async function findNewest(name: string, kind: number) {
  const filter = { kinds: [kind], authors: [getPerson(name).pubkey] };
  const events = (await Promise.all(relays.map((relay) => relay.stored(filter)))).flat();
  return events.toSorted((a, b) => b.created_at - a.created_at)[0];
}

test("a relay list keeps what another device adds while somebody edits it", async () => {
  const page = await openClient({ account: "kiri", path: "/settings/relays#mailbox" });
  const before = await findNewest("kiri", 10002);
  const own = new URL(before?.tags.find(([name]) => name === "r")?.[1] ?? "").host;
  await page.getByRole("link", { name: own }).waitFor();
  await page.getByPlaceholder("Add a new relay").fill("here.example");
  await page.keyboard.press("Enter");

  const tags = [...(before?.tags ?? []), ["r", "wss://there.example/", "read"]];
  const created_at = Math.max(Math.floor(Date.now() / 1000), (before?.created_at ?? 0) + 1);
  const newer = finalizeEvent({ kind: 10002, content: "", tags, created_at }, createKey("kiri"));
  for (const relay of relays) await relay.publish(newer);
  await page.waitForTimeout(1100);
  await page.getByRole("button", { name: "Save" }).click();
  await page.getByText("Successfully saved mailbox relays").waitFor();
  const saved = (await findNewest("kiri", 10002))?.tags ?? [];
  expect(saved).toEqual(expect.arrayContaining([...tags, ["r", "wss://here.example/"]]));
  await page.getByRole("link", { name: "there.example" }).waitFor();
});

test("a relay set taken off the list comes back with its relays", async () => {
  const page = await openClient({
    account: "kiri",
    path: "/settings/relays",
    viewport: { width: 390, height: 844 },
  });
  const name = `Ports ${crypto.randomUUID().slice(0, 8)}`;
  const row = page.locator(".relay-set-row", { hasText: name });
  // One of Kiri's own relays never answers, and might have a list from before.
  page.once("dialog", (dialog) => dialog.accept());
  await page.getByPlaceholder("Add a new relay set").fill(name);
  await page.keyboard.press("Enter");
  await row.getByRole("button", { name: "0 relays" }).click();
  await row.getByPlaceholder("Add a new relay").fill("https://port.example");
  await row.getByRole("button", { name: "Add", exact: true }).click();
  await row.getByText("wss://port.example/").waitFor();

  await row.getByRole("button", { name: "Options" }).click();
  await page.getByRole("button", { name: "Delete" }).click();
  await expect.poll(() => row.count()).toBe(0);
  await page.getByRole("button", { name: "Pull relay sets" }).click();
  await page.getByRole("dialog").getByRole("button", { name }).click();
  await page.getByRole("button", { name: "Pull 1 relay sets" }).click();
  await row.getByText("1 relays").waitFor();
});
