import { afterEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { RelayControl } from "../../../practice/nostr/control.ts";
import { getTestRelay } from "../../../practice/nostr/testRelay.ts";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { toast } from "../../providers/toast.ts";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { createPerson } from "../../services/client/testClient.ts";
import { clientService, localStorageService } from "../../services/singletons.ts";
import { DmRelaysSetup } from "./DmRelaysSetup.tsx";

afterEach(() => void vi.restoreAllMocks());

const [FIRST, SECOND, THIRD] = ["one", "two", "three"].map((name) => ({ url: `wss://${name}.example/` }));

async function openSetup(relay: RelayControl, person = createPerson()) {
  vi.spyOn(toast, "error").mockReturnValue(0);
  vi.spyOn(console, "error").mockImplementation(() => {});
  vi.spyOn(localStorageService, "getDefaultRelayUrls").mockReturnValue([relay.url]);
  clientService.setAllowInsecure(true);
  const { page, wrapper } = createTestProviders();
  const screen = await render(
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <DmRelaysSetup />
      </UserPreferencesProvider>
    </ScreenSizeProvider>,
    { wrapper },
  );
  const publish = vi.fn(async (draft: { kind: number; tags: string[][] }) => {
    const event = person.sign({
      ...draft,
      created_at: Math.floor(Date.now() / 1000) + publish.mock.calls.length,
    });
    await clientService.publishEvent([relay.url], event);
    return event;
  });
  page.logIn({ pubkey: person.pubkey, publish });
  return { screen, publish, person };
}

const add = async (url: string) => {
  await userEvent.click(document.querySelector(".dm-relays-form input") ?? document.body);
  await userEvent.keyboard(`${url}{Enter}`);
};

test("a list that could not be read is never replaced", async () => {
  const relay = getTestRelay("dm-relays-silent");
  await relay.behave({ refusesConnections: true });
  const { publish } = await openSetup(relay);
  await expect.poll(() => document.querySelector(".dm-relays-form"), { timeout: 20_000 }).not.toBeNull();
  await add("wss://mine.example");
  await expect.poll(() => toast.error, { timeout: 20_000 }).toHaveBeenCalledWith("Failed to save DM relays");
  expect(publish).not.toHaveBeenCalled();
});

test("quick changes all last, also on top of another device's", async () => {
  const relay = getTestRelay("dm-relays-quick");
  const person = createPerson();
  if (!FIRST || !SECOND || !THIRD) throw new Error("No relays");
  await relay.publish(person.sign({ kind: 10050, tags: [["relay", FIRST.url]], created_at: 1000 }));
  const { publish } = await openSetup(relay, person);
  await expect.poll(() => document.querySelector(".dm-relays-list li")).not.toBeNull();
  await relay.publish(
    person.sign({ kind: 10050, created_at: 2000, tags: [FIRST, SECOND].map(({ url }) => ["relay", url]) }),
  );
  await add(THIRD.url);
  await userEvent.click(document.querySelector(".dm-relays-list li button") ?? document.body);
  const expected = [SECOND, THIRD].map(({ url }) => ["relay", url]);
  await expect.poll(() => publish.mock.lastCall?.[0].tags).toEqual(expected);
});

test("the relay that is left on the page stays, though another device has removed it", async () => {
  const relay = getTestRelay("dm-relays-last");
  const person = createPerson();
  const [first, second] = [FIRST, SECOND].map((one) => ["relay", one?.url ?? ""]) as [string[], string[]];
  await relay.publish(person.sign({ kind: 10050, tags: [first, second], created_at: 1000 }));
  const { publish } = await openSetup(relay, person);
  await expect.poll(() => document.querySelector(".dm-relays-list li")).not.toBeNull();
  await relay.publish(person.sign({ kind: 10050, tags: [first], created_at: 2000 }));
  await userEvent.click(document.querySelector(".dm-relays-list li button") ?? document.body);
  await expect.poll(() => publish.mock.lastCall?.[0].tags).toEqual([second]);
});
