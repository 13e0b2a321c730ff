import "../../ui/tokens.css";
import "../../ui/base.css";
import type { NostrEvent } from "nostr-tools/core";
import { Metadata } from "nostr-tools/kinds";
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import type { OwnEventChange } from "../../services/client/ownEventChanges.ts";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { parseProfile } from "../../services/events/profile.ts";
import type { MediaUploadResult } from "../../services/media/mediaUploadService.ts";
import { clientService, mediaUploadService } from "../../services/singletons.ts";
import { SecondaryPageContext } from "../../ui/navigation/SecondaryPageContext.ts";
import { ProfileEditorPage } from "./ProfileEditorPage.tsx";

afterEach(() => {
  vi.restoreAllMocks();
  sessionStorage.clear();
});

const save = page.getByRole("button", { name: "Save" });
const bio = page.getByLabelText("Bio");
const website = page.getByLabelText("Website");

const createProfile = (content: object, pubkey = "a".repeat(64)) =>
  createFakeEvent({ kind: Metadata, pubkey, content: JSON.stringify(content) });

/** Somebody with this profile, of which relays have `newest`. What is published waits until `release` is called. */
async function draw(known: NostrEvent, newest = known) {
  const { page: account, wrapper: Providers } = createTestProviders();
  const published: Record<string, unknown>[] = [];
  const pop = vi.fn();
  let release: (error?: Error) => void = () => {};
  vi.spyOn(clientService, "changeOwnEvent").mockImplementation(
    async <T,>({ change, save: publish }: OwnEventChange<T>) => {
      const draft = await change(newest);
      return draft && publish(draft);
    },
  );
  const updates: NostrEvent[] = [];
  vi.spyOn(clientService, "findOwnEvent").mockResolvedValue({ event: newest, isSure: true });
  const show = (event: NostrEvent) =>
    account.logIn({
      pubkey: event.pubkey,
      profile: parseProfile(event),
      profileEvent: event,
      updateProfileEvent: async (changed) => void updates.push(changed),
      checkLogin: async (action) => action?.(),
      publish: (draft) =>
        new Promise((resolve, reject) => {
          published.push(JSON.parse(draft.content));
          release = (error) => (error ? reject(error) : resolve(createFakeEvent(draft)));
        }),
    });
  const { unmount } = await render(
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <Providers>
          <SecondaryPageContext value={{ push: () => {}, pop }}>
            <ProfileEditorPage ref={null} index={0} />
          </SecondaryPageContext>
        </Providers>
      </UserPreferencesProvider>
    </ScreenSizeProvider>,
  );
  show(known);
  await expect.element(bio).toBeVisible();
  return { show, updates, published, pop, unmount, release: (error?: Error) => release(error) };
}

test("what another device has written since the page was loaded is asked for", async () => {
  const newest = createProfile({ about: "from the phone" });
  const { updates } = await draw(createProfile({ about: "old" }), newest);
  await vi.waitFor(() => expect(updates).toEqual([newest]));
});

test("a profile that arrives late fills the other fields, and loses nothing that it says", async () => {
  const newest = createProfile({ about: "old", website: "https://new.example/", bot: true });
  const { show, published, pop, release } = await draw(createProfile({ about: "old" }), newest);
  await expect.element(save).toBeDisabled();
  await userEvent.fill(bio, "typed ");
  show(newest);
  await expect.element(website).toHaveValue("https://new.example/");
  await expect.element(bio).toHaveValue("typed ");

  await userEvent.click(save);
  await vi.waitFor(() => expect(published).toHaveLength(1));
  expect(published[0]).toMatchObject({ about: "typed", website: "https://new.example/", bot: true });
  await expect.element(save).toHaveAttribute("aria-disabled", "true");
  release();
  await vi.waitFor(() => expect(pop).toHaveBeenCalledOnce());
});

test("a failure leaves all that was typed, to be saved again; what is typed meanwhile keeps the page", async () => {
  const { published, pop, release } = await draw(createProfile({}));
  await userEvent.fill(bio, "one");
  await userEvent.click(save);
  await vi.waitFor(() => expect(published).toHaveLength(1));
  release(new Error("silent relays"));
  await expect.element(save).toBeEnabled();

  await userEvent.click(save);
  await vi.waitFor(() => expect(published).toHaveLength(2));
  await userEvent.fill(bio, "one and two");
  release();
  await expect.element(save).toBeEnabled();
  expect(pop).not.toHaveBeenCalled();
  await expect.element(bio).toHaveValue("one and two");
});

test("what was typed is there again after the page was put away, until it is saved", async () => {
  const profile = createProfile({ about: "old", website: "https://old.example/" });
  const first = await draw(profile);
  await userEvent.fill(bio, "typed");
  await first.unmount();
  const second = await draw(profile);
  await expect.element(bio).toHaveValue("typed");

  await userEvent.click(save);
  await vi.waitFor(() => expect(second.published).toHaveLength(1));
  second.release();
  await vi.waitFor(() => expect(second.pop).toHaveBeenCalledOnce());
  await second.unmount();
  const third = await draw(profile);
  await expect.element(bio).toHaveValue("old");

  // Whoever has given it up must neither overlook it nor publish it with the next change.
  await userEvent.fill(bio, "given up");
  await third.unmount();
  await draw(profile);
  await userEvent.click(page.getByRole("button", { name: "Discard" }));
  await expect.element(bio).toHaveValue("old");
  await expect.element(save).toBeDisabled();
});

test("who leaves while the profile is being saved, and comes back, finds it saved", async () => {
  const first = await draw(createProfile({ about: "old" }));
  await userEvent.fill(bio, "typed ");
  await userEvent.fill(page.getByLabelText("Website"), "juno.example");
  await userEvent.click(save);
  await vi.waitFor(() => expect(first.published).toHaveLength(1));
  await first.unmount();
  const second = await draw(createProfile({ about: "old" }));
  const notice = page.getByText("Your changes are not saved yet");
  await expect.element(notice).toBeVisible();
  first.release();
  second.show(createProfile({ about: "typed", website: "juno.example" }));
  await expect.element(notice).not.toBeInTheDocument();
  await expect.element(save).toBeDisabled();
});

test("a picture on its way keeps the page when the rest is saved, and is saved next", async () => {
  const { promise: uploaded, resolve: endUpload } = Promise.withResolvers<MediaUploadResult>();
  vi.spyOn(mediaUploadService, "upload").mockReturnValue(uploaded);
  const { published, pop, release } = await draw(createProfile({}));
  const [, avatar] = document.querySelectorAll("input[type=file]");
  await userEvent.upload(avatar ?? expect.fail(), new File(["dots"], "me.png", { type: "image/png" }));
  await userEvent.fill(bio, "new");
  await userEvent.click(save);
  await vi.waitFor(() => expect(published).toHaveLength(1));
  release();
  await expect.element(save).toHaveAttribute("aria-busy", "false");
  endUpload({ url: "https://media.example/me.png", tags: [] });
  await userEvent.click(save);
  await vi.waitFor(() => expect(published).toHaveLength(2));
  expect(published[1]).toMatchObject({ picture: "https://media.example/me.png" });
  expect(pop).not.toHaveBeenCalled();
});

test("another account begins with its own profile; a profile that can't be read is not overwritten", async () => {
  const { show, published } = await draw(
    createProfile({ about: "mine" }),
    createFakeEvent({ content: "[1]" }),
  );
  await userEvent.fill(bio, "typed by the first");
  show(createProfile({ about: "of the second" }, "b".repeat(64)));
  await expect.element(bio).toHaveValue("of the second");
  await expect.element(save).toBeDisabled();

  await userEvent.fill(bio, "typed");
  await userEvent.click(save);
  await expect.element(save).toBeEnabled();
  expect(published).toEqual([]);
});
