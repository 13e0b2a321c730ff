/*
 * Checks in a browser that the count on the button grows while it is on view, when the note is the
 * user's own. The relays are reported to the client service by hand, one after the other, and the
 * text is checked after each.
 */
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { getTestRelay } from "../../../practice/nostr/testRelay.ts";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { createPerson } from "../../services/client/testClient.ts";
import { clientService } from "../../services/singletons.ts";
import { SecondaryPageContext } from "../../ui/navigation/SecondaryPageContext.ts";
import { SeenOnButton } from "./SeenOnButton.tsx";

test("one's own new note counts each relay that takes it", async () => {
  const juno = createPerson();
  // Signed by the person who logs in below. For a note of somebody else the count would stay as it
  // was at first.
  const note = juno.sign({ content: "Soup" });
  const { wrapper: Providers, page: session } = createTestProviders();
  await render(
    <ScreenSizeProvider>
      <Providers>
        <SecondaryPageContext value={{ push: () => {}, pop: () => {} }}>
          <SeenOnButton stuff={note} />
        </SecondaryPageContext>
      </Providers>
    </ScreenSizeProvider>,
  );
  session.logIn({ pubkey: juno.pubkey });
  const relays = ["seen-one", "seen-two"].map((name) => clientService.pool.getRelay(getTestRelay(name).url));
  for (const [index, relay] of relays.entries()) {
    clientService.trackEventSeenOn(note.id, relay);
    // Waiting for "1" before the second relay is reported proves that each one causes an update,
    // not just the last.
    await expect.element(page.getByRole("button", { name: "Seen on" })).toHaveTextContent(`${index + 1}`);
  }
});
