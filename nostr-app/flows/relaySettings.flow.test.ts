import { beforeEach, expect, test } from "vitest";
import { RelayControl } from "../../practice/nostr/control.ts";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { createKey, finalizeEvent } from "../../practice/nostr/signing.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import { getPerson } from "./accountSamples.ts";

const { urls } = getClient<NostrNetwork>();
const { ordinary = "", second = "", third = "" } = urls.relays;
const relays = [ordinary, second, third].map((url) => new RelayControl(url));

/** Nobody whom other flows sign in as: the relays that are added here never answer. */
const OWNER = "ferry";

async function findRelayList() {
  const filter = { kinds: [10002], authors: [getPerson(OWNER).pubkey] };
  const events = (await Promise.all(relays.map((relay) => relay.stored(filter)))).flat();
  return events.toSorted((a, b) => b.created_at - a.created_at)[0];
}

/** As another device does it. */
async function publishRelayList(tags: string[][]): Promise<void> {
  const created_at = Math.max(Math.floor(Date.now() / 1000), ((await findRelayList())?.created_at ?? 0) + 1);
  const list = finalizeEvent({ kind: 10002, content: "", tags, created_at }, createKey(OWNER));
  for (const relay of relays) await relay.publish(list);
}

// One that answers: before a list is changed of which a silent relay may have more, the client asks.
beforeEach(() => publishRelayList([["r", ordinary]]));

test("a relay list keeps what another device adds while somebody edits it", async () => {
  const page = await openClient({ account: OWNER, path: "/settings/relays#mailbox" });
  await page.getByRole("link", { name: new URL(ordinary).host }).waitFor();
  await page.getByPlaceholder("Add a new relay").fill("here.example");
  await page.keyboard.press("Enter");

  const tags = [
    ["r", ordinary],
    ["r", "wss://there.example/", "read"],
  ];
  await publishRelayList(tags);
  await page.waitForTimeout(1100);
  await page.getByRole("button", { name: "Save" }).click();
  await page.getByText("Successfully saved mailbox relays").waitFor();
  const saved = (await findRelayList())?.tags ?? [];
  expect(saved).toEqual(expect.arrayContaining([...tags, ["r", "wss://here.example/"]]));
  await page.getByRole("link", { name: "there.example" }).waitFor();
});

test("a relay set taken off the list comes back with its relays", async () => {
  const page = await openClient({
    account: OWNER,
    path: "/settings/relays",
    viewport: { width: 390, height: 844 },
  });
  const name = `Ports ${crypto.randomUUID().slice(0, 8)}`;
  const row = page.locator(".relay-set-row", { hasText: name });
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
