import type { mastodon } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import { PlacePaginator, PostPaginator } from "../../core/api/paginator.ts";
import { fetchRelationships, type Relationship } from "../../core/kit/people/relationships.ts";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { saveStatus } from "../../core/state/statuses.ts";
import { isCurrentAccount } from "../../core/storage/accounts.ts";
import type { FetchedPage } from "../lists/PagedList.ts";
import { Restartable } from "../lists/Restartable.ts";
import { filterNotifications, type ServerNotification } from "./filterNotifications.ts";

const PAGE_SIZE = 20;
/** With few friends much is left out. So many pages of strangers come unasked. */
const MAX_PAGES = 10;
const TALK = { types: ["mention", "quote"] } as const satisfies mastodon.rest.v1.ListNotificationsParams;

interface Mention {
  post: StoredStatus;
  /** Who talks to the user there */
  people: readonly mastodon.v1.Account[];
}

interface MentionPage {
  mentions: readonly Mention[];
  /** What tells whether there is something newer */
  newestID?: string;
}

interface MentionList {
  open(): { next(): Promise<{ value?: MentionPage }> };
  /** What has come since, as far as one page holds it */
  readNewer(sinceId: string | undefined): Promise<MentionPage>;
}

function listMentions(): MentionList {
  const { list } = clientApi().masto.v1.notifications;
  // Some servers don't know the question, and also tell who liked the user's own posts.
  const toPage = (page: readonly ServerNotification[]): MentionPage => ({
    mentions: filterNotifications(page).flatMap(({ type, status }) =>
      status && TALK.types.some((one) => one === type) ? [{ post: status, people: [status.account] }] : [],
    ),
    newestID: page[0]?.id,
  });
  return {
    open() {
      const pages = new PostPaginator(list.$raw, { ...TALK, limit: PAGE_SIZE });
      return {
        async next() {
          const { done, value = [] } = await pages.next();
          return done ? {} : { value: toPage(value) };
        },
      };
    },
    readNewer: async (sinceId) => toPage(await list({ ...TALK, limit: PAGE_SIZE, sinceId })),
  };
}

function listConversations(): MentionList {
  const { list } = clientApi().masto.v1.conversations;
  const { instance } = clientApi();
  /** Where the user has had the last word, it is the others who count. */
  const getPeople = ({ account }: mastodon.v1.Status, { accounts }: mastodon.v1.Conversation) =>
    account && isCurrentAccount(account.id, instance) ? accounts : [account];
  function toPage(page: readonly mastodon.v1.Conversation[]): MentionPage {
    const mentions = page.flatMap((conversation) => {
      const post = conversation.lastStatus;
      return post ? [{ post, people: getPeople(post, conversation) }] : [];
    });
    return { mentions, newestID: mentions[0]?.post.id };
  }
  return {
    open() {
      const pages = new PlacePaginator(list.$raw, { limit: PAGE_SIZE });
      return {
        async next() {
          const { done, value = [] } = await pages.next();
          return done ? {} : { value: toPage(value) };
        },
      };
    },
    readNewer: async (sinceId) => toPage(await list({ limit: PAGE_SIZE, sinceId })),
  };
}

/** How the user stands to the authors that were met so far */
export type KnownRelationships = Record<string, Relationship>;

async function keepFollowed(
  mentions: readonly Mention[],
  known: KnownRelationships,
): Promise<readonly Mention[]> {
  const { instance } = clientApi();
  const isOther = (account: mastodon.v1.Account) => account && !isCurrentAccount(account.id, instance);
  const others = mentions.flatMap(({ people }) => people.filter(isOther));
  const answer = await fetchRelationships(others, known);
  // Without an answer nobody is left out. Servers don't speak of people whom they have suspended.
  if (!answer && others.some(({ id }) => !known[id])) throw new Error("Relationships are not known");
  Object.assign(known, answer);
  const isFollowed = ({ id }: mastodon.v1.Account) => (states.relationships[id] ?? known[id])?.following;
  return mentions.filter(({ people }) => people.filter(isOther).some(isFollowed));
}

/** What belongs to one load from the top */
interface MentionRun {
  pages: ReturnType<MentionList["open"]>;
  /** A post that mentions and quotes brings two notifications. */
  shown: Set<string>;
  /** Those of the next page, until it is known whose the user follows */
  arrived?: readonly Mention[];
  /** What tells whether there is something newer */
  newestID?: string;
}

/** The posts that mention the user, or the newest of each private conversation. */
export function createMentionsSource(isPrivate: boolean, onlyFollowings: boolean, known: KnownRelationships) {
  const list = isPrivate ? listConversations() : listMentions();
  const { instance } = clientApi();
  const runs = new Restartable((): MentionRun => ({ pages: list.open(), shown: new Set() }));

  async function readOn(run: MentionRun): Promise<FetchedPage<StoredStatus>> {
    for (let count = 0; count < MAX_PAGES; count++) {
      if (!run.arrived) {
        const { value } = await run.pages.next();
        if (!value) return { done: true };
        run.newestID ??= value.newestID;
        run.arrived = value.mentions.filter(({ post }) => {
          const isNew = !run.shown.has(post.id);
          run.shown.add(post.id);
          return isNew;
        });
      }
      const mentions = onlyFollowings ? await keepFollowed(run.arrived, known) : run.arrived;
      run.arrived = undefined;
      const posts = mentions.map(({ post }) => post);
      for (const post of posts) saveStatus(post, instance, { sync: true });
      if (posts.length > 0) return { value: posts };
    }
    return { value: [], isUnfinished: true };
  }

  return {
    fetchItems: (isFirst: boolean) => runs.read(isFirst, readOn),
    async checkForUpdates() {
      const { current } = runs;
      const { mentions, newestID } = await list.readNewer(current.newestID);
      // What the list leaves out is no news.
      const shown = onlyFollowings ? await keepFollowed(mentions, known) : mentions;
      current.newestID = newestID ?? current.newestID;
      return shown.length > 0;
    },
  };
}
