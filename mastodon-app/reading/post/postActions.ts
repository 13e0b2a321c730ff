/*
 * Makes the functions behind the buttons and menus of one post. Replying, toggling and quoting
 * first ask whether the user may interact. Muting and pinning run through `change`, which asks the
 * server, stores its answer and lets `holdChange` defend it against older ones; deleting holds a
 * mark in the same way instead of removing the stored post. Sheets and the composer are opened by
 * requests. The flags of `post` are fixed when the functions are made, so they have to be made
 * anew once the post has changed.
 */
import { MastoHttpError, type mastodon } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import { getReason } from "../../core/api/getReason.ts";
import { isMissing } from "../../core/api/isMissing.ts";
import { PlacePaginator } from "../../core/api/paginator.ts";
import { t } from "../../core/i18n/t.ts";
import { pulse } from "../../core/kit/haptics.ts";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { tellFailure } from "../../core/kit/toasts/tellFailure.ts";
import { openComposeWindow, showCompose } from "../../core/shell/openComposer.ts";
import type { ComposeRequest } from "../../core/state/sheetRequests.ts";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { getStatus, saveStatus, statusKey, updateStatus } from "../../core/state/statuses.ts";
import { getCurrentAccountID } from "../../core/storage/accounts.ts";
import { holdChange } from "./holdChange.ts";
import type { PostFacts, QuoteOffer } from "./postFacts.ts";
import { quoteRequests } from "./quoteRequests.ts";
import { type Mark, toggleStatus } from "./toggleStatus.ts";

type ReplyMode = ComposeRequest["replyMode"];
type Account = mastodon.v1.Account;

export interface PostActions {
  reply(event: { shiftKey?: boolean } | undefined, mode?: ReplyMode): void;
  toggle(mark: Mark): void;
  quote(offer: QuoteOffer | undefined): void;
  edit(): void;
  muteConversation(): Promise<void>;
  pin(): Promise<void>;
  remove(): Promise<void>;
  /** Takes the user's own post out of this one. */
  removeQuote(): Promise<void>;
  report(): void;
  showReactions(): void;
  copyLink(): Promise<void>;
}

/** A post, and what its actions need to know */
export interface ActedPost {
  post: StoredStatus;
  /** What the composer starts from: `post` may be an earlier version. */
  current: StoredStatus;
  facts: PostFacts;
  /** Says what has happened where the post itself doesn't show it. */
  hasToasts: boolean;
  /** A post that was only drawn so far is stored before it changes. */
  keepStored: () => void;
}

function describeToggle(mark: Mark, isSet: boolean, name: string): string {
  if (mark === "reblogged")
    return isSet ? t("Boosted @{0}'s post", [name]) : t("Unboosted @{0}'s post", [name]);
  if (mark === "favourited") return isSet ? t("Liked @{0}'s post", [name]) : t("Unliked @{0}'s post", [name]);
  return isSet ? t("Bookmarked @{0}'s post", [name]) : t("Unbookmarked @{0}'s post", [name]);
}

/** The post inside this one, where the server knows quotes. */
function getQuoted({ quote }: StoredStatus): mastodon.v1.Status | undefined {
  // `quote` can also come without the post itself, which the `in` check sorts out; a null inside
  // becomes undefined.
  return (quote && "quotedStatus" in quote && quote.quotedStatus) || undefined;
}

export const quotesAQuote = (post: StoredStatus): boolean => Boolean(getQuoted(post)?.quote);

/**
 * Two things must hold: the quote was accepted, and the quoted post belongs to the current
 * account. A quote in another state gives false even for one's own post.
 */
export function quotesMe(post: StoredStatus): boolean {
  const { quote } = post;
  const isAccepted = quote && "state" in quote && quote.state === "accepted";
  return Boolean(isAccepted) && getQuoted(post)?.account.id === getCurrentAccountID();
}

/** Everything that a user can do with a post. */
export function createPostActions({ post, current, facts, hasToasts, keepStored }: ActedPost): PostActions {
  const { id, account, url } = post;
  const { instance, canInteract, authorName } = facts;
  const getRequests = () => clientApi({ instance }).masto.v1.statuses.$select(id);

  function mayInteract(): boolean {
    if (canInteract) return true;
    alert(
      getCurrentAccountID()
        ? t("Sorry, your current logged-in server can't interact with this post from another server.")
        : t("You're not logged in. Interactions (reply, boost, etc) are not possible."),
    );
    return false;
  }

  /** When only the answer was lost, the server tells what has become of the post. */
  function readAfter(error: unknown): Promise<mastodon.v1.Status> {
    // An HTTP error is the server's refusal, so there is nothing to find out. Other failures, such
    // as a broken connection, leave open whether the change was made.
    if (error instanceof MastoHttpError) throw error;
    return getRequests().fetch();
  }

  async function change(
    mark: "muted" | "pinned",
    work: () => Promise<mastodon.v1.Status>,
    done: string,
    failed: string,
  ) {
    pulse("light");
    try {
      const answer = await work().catch(async (error: unknown) => {
        const found = await readAfter(error);
        // If muting loses its answer and the post now reads `muted: true` where it was false
        // before, the change went through and counts as done. An unchanged mark means that it
        // failed, and the first error is passed on.
        if (Boolean(found[mark]) === Boolean(post[mark])) throw error;
        return found;
      });
      keepStored();
      saveStatus(answer, instance, { sync: true });
      const isSet = Boolean(answer[mark]);
      holdChange(id, instance, mark, () => {
        // This runs again whenever the stored post changes, also through its own update. The
        // comparison ends that circle and leaves a post alone that shows the mark already.
        if (Boolean(getStatus(id, instance)?.[mark]) !== isSet) updateStatus(id, instance, { [mark]: isSet });
      });
      showToastNotice(done);
    } catch (error) {
      // Servers let people pin only a few posts, say.
      showToastNotice(getReason(error) ?? failed);
    }
  }

  return {
    reply(event, replyMode = "all") {
      if (!mayInteract()) return;
      pulse("light");
      const request = { replyToStatus: current, replyMode };
      if (event?.shiftKey && openComposeWindow(request)) return;
      showCompose(request);
    },
    toggle(mark) {
      if (!mayInteract()) return;
      pulse("light");
      keepStored();
      // Read before the toggle changes the store, and from the store, since `post` may be older.
      // The notice needs the new state, thus the negation.
      const isSet = !getStatus(id, instance)?.[mark];
      void toggleStatus(id, instance, mark, tellFailure).then((isDone) => {
        if (isDone && hasToasts) showToastNotice(describeToggle(mark, isSet, authorName));
      });
    },
    quote(offer) {
      if (!mayInteract()) return;
      // Without an offer the link of the post goes into a new draft, under an empty first line for
      // the user's words. A refused offer shows its reason instead of the composer.
      if (!offer) showCompose({ draftStatus: { status: `\n${url ?? ""}` } });
      else if (offer.isAllowed) showCompose({ quoteStatus: current });
      else showToastNotice(offer.reason ?? "");
    },
    edit() {
      const { quote } = current;
      const quoteStatus = quote && "quotedStatus" in quote ? quote.quotedStatus : undefined;
      showCompose({ editStatus: current, quoteStatus });
    },
    muteConversation: () =>
      post.muted
        ? change(
            "muted",
            () => getRequests().unmute(),
            t("Conversation unmuted"),
            t("Unable to unmute conversation"),
          )
        : change(
            "muted",
            () => getRequests().mute(),
            t("Conversation muted"),
            t("Unable to mute conversation"),
          ),
    pin: () =>
      post.pinned
        ? change(
            "pinned",
            () => getRequests().unpin(),
            t("Post unpinned from profile"),
            t("Unable to unpin post"),
          )
        : change("pinned", () => getRequests().pin(), t("Post pinned to profile"), t("Unable to pin post")),
    async remove() {
      try {
        // What is gone already has been deleted as well.
        await getRequests()
          .remove()
          .catch(async (error: unknown) => {
            // If the post is gone, this read fails itself, and the next `catch` takes the missing
            // post for a success. If it can still be read, the deletion didn't happen and the
            // first error goes on.
            await readAfter(error);
            throw error;
          })
          .catch((error: unknown) => {
            if (!isMissing(error)) throw error;
          });
        keepStored();
        holdChange(id, instance, "deleted", () => {
          if (!getStatus(id, instance)?._deleted) updateStatus(id, instance, { _deleted: true });
        });
        showToastNotice(t("Post deleted"));
      } catch {
        showToastNotice(t("Unable to delete post"));
      }
    },
    async removeQuote() {
      pulse("light");
      try {
        // The request goes through the user's own post, the quoted one, and names this post as the
        // quote to revoke.
        await quoteRequests(getQuoted(post)?.id ?? "", instance)
          .quotes.$select(id)
          .revoke();
        showToastNotice(t("Quote removed"));
        states.reloadStatusPage++;
      } catch {
        showToastNotice(t("Unable to remove quote"));
      }
    },
    report() {
      states.showReportModal = { account, post };
    },
    showReactions() {
      states.showGenericAccounts = {
        heading: t("Boosted/Liked by…"),
        fetchAccounts: createReactionPager(instance, id),
        instance,
        showReactions: true,
        postID: statusKey(id, instance),
      };
    },
    async copyLink() {
      try {
        await navigator.clipboard.writeText(url ?? "");
        showToastNotice(t("Link copied"));
      } catch {
        showToastNotice(t("Unable to copy link"));
      }
    },
  };
}

/**
 * Asked for per list, so one page can bring up to 160 accounts together.
 */
const LIMIT = { limit: 80 };

/** Those who boosted and those who liked, a page of each at a time. */
function createReactionPager(instance: string, id: string) {
  const post = clientApi({ instance }).masto.v1.statuses.$select(id);
  const start = () =>
    [
      new PlacePaginator((params) => post.rebloggedBy.list.$raw(params as never), LIMIT),
      new PlacePaginator((params) => post.favouritedBy.list.$raw(params as never), LIMIT),
    ] as const;
  let lists = start();
  /** A page waits for that of the other list, also when that one has to be asked for again. */
  let arrived: (Awaited<ReturnType<(typeof lists)[number]["next"]>> | undefined)[] = [];
  // The accounts are copied so that the type isn't written into the answer itself. Whoever did
  // both comes twice, once per type. A list that has ended may give no value, which counts as
  // empty.
  const tag = (accounts: Account[] | undefined, type: string) =>
    (accounts ?? []).map((account) => ({ ...account, _types: [type] }));

  return async (isFirst?: boolean): Promise<{ value: Account[]; done: boolean }> => {
    if (isFirst) {
      lists = start();
      arrived = [];
    }
    // Kept under a local name: if the list is started afresh while this read is under way, late
    // pages land in the old array and not among the new ones.
    const pages = arrived;
    // A page is filed only after it has arrived. If boosts come and likes fail, the whole call
    // fails, but the next one finds the boosts here and asks for the likes alone.
    const read = async (index: 0 | 1) => (pages[index] ??= await lists[index].next());
    const [boosters, likers] = await Promise.all([read(0), read(1)]);
    arrived = [];
    const value = [...tag(boosters.value, "reblog"), ...tag(likers.value, "favourite")];
    // An empty page ends the list as well; otherwise both must be done, since one may be longer
    // than the other.
    return { value, done: value.length === 0 || Boolean(boosters.done && likers.done) };
  };
}
