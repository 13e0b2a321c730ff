/*
 * Runs the relay setup in a browser against a test relay, without `onComplete`, so that changes
 * are saved at once. `openSetup` renders the component and logs in a person whose `publish` signs
 * a draft and sends it to the test relay; the tests read the saved lists from the calls of that
 * mock. They cover a relay that refuses connections, saves that overlap, and lists that another
 * device has changed in the meantime.
 */
import { afterEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { RelayControl } from "../../../practice/nostr/control.ts";
import { getTestRelay } from "../../../practice/nostr/testRelay.ts";
import { NsecSigner } from "../../accounts/signers/NsecSigner.ts";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { toast } from "../../providers/toast.ts";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import type { Signer } from "../../services/client/signer.ts";
import { createPerson } from "../../services/client/testClient.ts";
import { clientService, localStorageService } from "../../services/singletons.ts";
import { dmService, encryptionKeyService } from "../services.ts";
import { DmRelaysSetup } from "./DmRelaysSetup.tsx";

afterEach(() => void vi.restoreAllMocks());

const [FIRST, SECOND, THIRD] = ["one", "two", "three"].map((name) => ({ url: `wss://${name}.example/` }));

async function openSetup(relay: RelayControl, person = createPerson(), signer: Signer | null = null) {
  vi.spyOn(toast, "error").mockReturnValue(0);
  vi.spyOn(console, "error").mockImplementation(() => {});
  // Makes the test relay the only default one. This must be in place before the log-in below,
  // which sets off the loading of the list.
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
    // The call under way is already counted, so the first list is dated one second ahead and the
    // second two. Lists signed within the same second thus still differ in time, and the later one
    // replaces the earlier.
    const event = person.sign({
      ...draft,
      created_at: Math.floor(Date.now() / 1000) + publish.mock.calls.length,
    });
    await clientService.publishEvent([relay.url], event);
    return event;
  });
  // Comes after the render: the component mounts without an account and starts to load when the
  // public key arrives.
  page.logIn({ pubkey: person.pubkey, publish, signer });
  return { screen, publish, person };
}

const add = async (url: string) => {
  await userEvent.click(document.querySelector(".dm-relays-form input") ?? document.body);
  await userEvent.keyboard(`${url}{Enter}`);
};

test("while no relay answers nothing is offered as one's own, and the true list comes by itself", async () => {
  const relay = getTestRelay("dm-relays-silent");
  const person = createPerson();
  await relay.publish(person.sign({ kind: 10050, tags: [["relay", "wss://mine.example/"]] }));
  // The list is on the relay by now but cannot be read, which is not the same as having no list.
  await relay.behave({ refusesConnections: true });
  const { screen, publish } = await openSetup(relay, person);
  await expect.poll(() => screen.getByText("No relay answered").query()).not.toBeNull();
  expect(document.querySelector(".dm-relays-list, .dm-relays-form")).toBeNull();
  await relay.behave({ refusesConnections: false });
  const listUrls = () =>
    Array.from(document.querySelectorAll(".dm-relays-list li"), ({ textContent }) => textContent);
  await expect
    .poll(
      () => {
        // Sent anew with each poll, once a second, so that the test need not sit out the
        // component's wait of 15 seconds between two attempts.
        window.dispatchEvent(new Event("online"));
        return listUrls();
      },
      { interval: 1000 },
    )
    .toEqual(["wss://mine.example/"]);
  expect(publish).not.toHaveBeenCalled();
});

test("of two changes at once the slower one leaves the other's relay on the page", async () => {
  const relay = getTestRelay("dm-relays-slower");
  const person = createPerson();
  await relay.publish(
    person.sign({ kind: 10050, tags: [["relay", "wss://one.example/"]], created_at: 1000 }),
  );
  // Each mocked announcement stays pending until its entry here is called. That holds both saves
  // open after their lists have been published.
  const endings: (() => void)[] = [];
  vi.spyOn(encryptionKeyService, "repeatEncryptionKeyAnnouncement").mockImplementation(
    () => new Promise((resolve) => endings.push(() => resolve())),
  );
  const reinit = vi.spyOn(dmService, "reinit").mockResolvedValue();
  // Without a signer `saveLive` skips the announcement, and nothing would hold the saves back.
  const { publish } = await openSetup(relay, person, new NsecSigner());
  const countShown = () => document.querySelectorAll(".dm-relays-list li").length;
  await expect.poll(countShown).toBe(1);
  await add("wss://two.example");
  await add("wss://three.example");
  await expect.poll(() => endings.length).toBe(2);
  // The save of the third relay ends first, that of the second last. If the late one wrote the
  // list of two relays that it had published itself, the third would vanish from the page.
  for (const end of endings.reverse()) end();
  await expect.poll(() => reinit).toHaveBeenCalled();
  // `reinit` is called before the last save writes its result to the page, so one more turn of the
  // event loop has to pass.
  await new Promise((resolve) => setTimeout(resolve));
  expect(countShown()).toBe(3);
  expect(publish.mock.lastCall?.[0].tags).toHaveLength(3);
});

test("quick changes all last, also on top of another device's", async () => {
  const relay = getTestRelay("dm-relays-quick");
  const person = createPerson();
  // Narrows the types for the lines below; the three entries are there.
  if (!FIRST || !SECOND || !THIRD) throw new Error("No relays");
  await relay.publish(person.sign({ kind: 10050, tags: [["relay", FIRST.url]], created_at: 1000 }));
  const { publish } = await openSetup(relay, person);
  await expect.poll(() => document.querySelector(".dm-relays-list li")).not.toBeNull();
  // Another device adds the second relay while the page still shows the first alone. Adding the
  // third and removing the first must build on this newer list, which leaves the second and the
  // third.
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
  // The other device has kept only the first relay, and the page now removes just that one.
  // Applied to the newest list this would leave nothing, so the second relay, still shown on the
  // page, is what must be published.
  await relay.publish(person.sign({ kind: 10050, tags: [first], created_at: 2000 }));
  await userEvent.click(document.querySelector(".dm-relays-list li button") ?? document.body);
  await expect.poll(() => publish.mock.lastCall?.[0].tags).toEqual([second]);
});
