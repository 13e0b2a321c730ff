/** A composer over a server that the test holds in its hands. */
import "../../../styles/base.css";
import "../../../styles/bottom-sheet.css";
import "../../../styles/buttons.css";
import "../../../styles/composer-input.css";
import "../../../styles/form-dialog.css";
import "../../../styles/menus-modals.css";
import "../../../styles/post-composer.css";
import { vi } from "vitest";
import { page } from "vitest/browser";
import type { Draft, DraftView, PostView } from "../../../core/wire.ts";
import { DataLayer } from "../../../dataLayer/dataLayer.ts";
import { HiddenFeedItemsStore } from "../../../dataLayer/hiddenFeedItemsStore.ts";
import { DraftMediaStore } from "../../../dataLayer/posting/drafts.ts";
import { PreferencesProvider } from "../../../dataLayer/preferencesProvider.ts";
import type { Api } from "../../../network/api.ts";
import type { IdentityResolver } from "../../../network/atproto.ts";
import type { Constellation } from "../../../network/constellation.ts";
import { makeAccount, makePluginService } from "../../../ui/testKit.ts";
import type { RichTextInput } from "../../text-input/rich-text-input.ts";
import { PostComposer, type SendPostDetail } from "../post-composer.ts";

/**
 * Keys are checked against the real `Api`, so a misspelt name doesn't compile. The values are
 * unknown, so a stub may return just the part of an answer that a test needs.
 */
type Operations = { [Name in keyof Api]?: unknown };

/** The account's drafts; like the real server, it takes changes to a draft that is gone without a word. */
export class DraftServer {
  /**
   * Newest first, because `createDraft` puts a draft at the front. An update leaves it at its
   * place.
   */
  drafts: DraftView[] = [];
  #count = 0;
  /**
   * These are arrow functions, so `this` stays the server when `openComposer` spreads them into
   * another object.
   */
  readonly operations = {
    getDrafts: vi.fn(async () => ({ drafts: structuredClone(this.drafts), cursor: undefined })),
    createDraft: vi.fn(async (draft: Draft) => {
      // The count goes up and never down: after "draft-1" is deleted, the next one is "draft-2",
      // so a late change to the first can't hit the second.
      this.#count += 1;
      const id = `draft-${this.#count}`;
      this.drafts.unshift(this.#toView(id, draft));
      return { id };
    }),
    updateDraft: vi.fn(async (id: string, draft: Draft) => {
      this.drafts = this.drafts.map((view) => (view.id === id ? this.#toView(id, draft) : view));
    }),
    deleteDraft: vi.fn(async (id: string) => {
      this.drafts = this.drafts.filter((view) => view.id !== id);
    }),
  };

  /**
   * The copy cuts the stored draft off from the object that the composer goes on editing. The time
   * is fixed, so an update can't be told by `updatedAt`.
   */
  #toView(id: string, draft: Draft): DraftView {
    const now = "2026-01-01T00:00:00Z";
    return { id, draft: structuredClone(draft), createdAt: now, updatedAt: now };
  }
}

/**
 * The random name keeps what one test stores from turning up in another.
 */
export const newMediaStore = () => new DraftMediaStore(`test-${crypto.randomUUID()}`);

/**
 * Gives back a composer that already stands in the page and is open. A test that needs to look
 * into the media store passes its own.
 */
export function openComposer({
  api = {},
  mediaStore = newMediaStore(),
  ...members
}: { api?: Operations; mediaStore?: DraftMediaStore } & Partial<
  Pick<PostComposer, "replyTo" | "replyRoot" | "draftsEnabled">
> = {}): PostComposer {
  // What the test passes comes last and replaces these defaults. An operation that neither names
  // is undefined, so calling it throws.
  const operations = {
    isAuthenticated: true,
    session: { did: "did:plc:me" },
    getPreferences: async () => [],
    getLabelers: async () => [],
    ...api,
  } as unknown as Api;
  const identityResolver = { resolveHandle: async () => "did:plc:ana" } as unknown as IdentityResolver;
  const composer = new PostComposer();
  // Set before the element enters the page, so that it finds its collaborators there. `members`
  // comes last, which lets a test pass `draftsEnabled: false`.
  Object.assign(composer, {
    dataLayer: new DataLayer(
      operations,
      new PreferencesProvider(operations),
      identityResolver,
      mediaStore,
      new HiddenFeedItemsStore(),
      {} as Constellation,
    ),
    identityResolver,
    pluginService: makePluginService(),
    currentUser: makeAccount("me"),
    draftsEnabled: true,
    ...members,
  });
  // The composer leaves its removal to whoever opened it, here as in `PostComposerService`.
  composer.addEventListener("post-composer-closed", () => composer.remove());
  document.body.append(composer);
  composer.open();
  return composer;
}

/**
 * The name makes posts distinct: `makePost("a")` has the cid "cid-a", a uri that ends in "/a" and
 * the text "a".
 */
export const makePost = (name: string, text = name): PostView => ({
  $type: "app.bsky.feed.defs#postView",
  uri: `at://did:plc:ana/app.bsky.feed.post/${name}`,
  cid: `cid-${name}`,
  author: makeAccount("ana"),
  record: { $type: "app.bsky.feed.post", text, createdAt: "2026-01-01T00:00:00Z" },
  indexedAt: "2026-01-01T00:00:00Z",
});

export const fields = () => [...document.querySelectorAll<RichTextInput>(".composer rich-text-input")];
export const texts = () => fields().map((field) => field.text);
export const button = (name: string) => page.getByRole("button", { name, exact: true });
export const dialogTitle = () =>
  document.querySelector(".confirm-modal[open] .modal-dialog-title")?.textContent?.trim() ?? null;

/**
 * Call it before the send. The array comes back empty and grows with each event, so keep the
 * reference and look at it later.
 */
export function watchSends(composer: PostComposer): SendPostDetail[] {
  const sends: SendPostDetail[] = [];
  composer.addEventListener("send-post", (event) =>
    sends.push((event as CustomEvent<SendPostDetail>).detail),
  );
  return sends;
}

/** A promise that the test settles. */
export function hold<T>() {
  // The empty functions only satisfy the type checker: a promise runs its executor at once, so the
  // real ones are in place before `hold` returns.
  let release: (value: T) => void = () => {};
  let fail: (error: unknown) => void = () => {};
  const promise = new Promise<T>((resolve, reject) => {
    release = resolve;
    fail = reject;
  });
  return { promise, release, fail };
}

/** One red pixel. */
export function makeImage(name = "image.png"): File {
  // `atob` gives a string with one character for each byte, and the character codes turn it back
  // into bytes.
  const bytes = Uint8Array.from(
    atob("iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg=="),
    (char) => char.charCodeAt(0),
  );
  return new File([bytes], name, { type: "image/png" });
}
