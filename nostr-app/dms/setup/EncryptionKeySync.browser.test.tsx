/*
 * Checks in a browser what the sync screen says when the request for the key cannot be published.
 * One relay refuses events and the other refuses connections; the screen must quote the first in
 * its own words and report the second in German.
 */
import type { EventTemplate } from "nostr-tools/core";
import { afterEach, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { getTestRelay } from "../../../practice/nostr/testRelay.ts";
import { addCatalogue, setLanguage } from "../../i18n/catalogues.ts";
import { catalogueLoaders } from "../../i18n/uiLanguages.ts";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { createPerson } from "../../services/client/testClient.ts";
import { clientService, localStorageService } from "../../services/singletons.ts";
import { publishDmRelays } from "../testDevices.ts";
import { EncryptionKeySync } from "./EncryptionKeySync.tsx";

afterEach(() => {
  // The language holds for the whole page and would otherwise carry over into later tests.
  setLanguage("en");
  vi.restoreAllMocks();
});

test("a request for the key that reaches no relay says what each relay has answered, and the rest in German", async () => {
  const [strict, gone] = [getTestRelay("key-sync-strict"), getTestRelay("key-sync-gone")];
  const relays = [strict, gone];
  const person = createPerson();
  vi.spyOn(localStorageService, "getDefaultRelayUrls").mockReturnValue(relays.map(({ url }) => url));
  clientService.setAllowInsecure(true);
  addCatalogue("de", (await catalogueLoaders.de?.()) ?? {});
  setLanguage("de");
  await publishDmRelays(person, relays);
  // The relays turn unwilling only now, because they first had to accept the person's relay list.
  await strict.behave({ refusesEvents: "blocked: not here" });
  await gone.behave({ refusesConnections: true });
  const { page, wrapper } = createTestProviders();
  const screen = await render(
    <ScreenSizeProvider>
      <EncryptionKeySync />
    </ScreenSizeProvider>,
    { wrapper },
  );
  page.logIn({
    pubkey: person.pubkey,
    // Signing works, so the errors on the screen come from the relays.
    signEvent: (draft: EventTemplate) => person.signer.signEvent(draft),
  });
  const alert = screen.getByRole("alert");
  await expect.element(alert).toHaveTextContent("blocked: not here");
  await expect.element(alert).toHaveTextContent("Verbindung zum Relay");
});
