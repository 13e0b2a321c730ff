import type { mastodon } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import { Paginator } from "../../core/api/paginator.ts";
import { fetchRelationships, type Relationship } from "../../core/kit/people/relationships.ts";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { saveStatus } from "../../core/state/statuses.ts";
import { isCurrentAccount } from "../../core/storage/accounts.ts";
import type { FetchedPage } from "../lists/PagedList.ts";
import { Restartable } from "../lists/Restartable.ts";
import { filterNotifications, type ServerNotification } from "./filterNotifications.ts";

const PAGE_SIZE = 20;
/** With few friends much is left out. */
const MAX_PAGES = 10;
const TALK = { types: ["mention", "quote"] } as const satisfies mastodon.rest.v1.ListNotificationsParams;

interface MentionPage {
  posts: (StoredStatus | null | undefined)[];
  /** What tells whether there is something newer */
  newestID?: string;
}

interface MentionList {
  open(): { next(): Promise<{ value?: MentionPage }> };
  hasNewer(sinceId: string | undefined): Promise<string | undefined>;
}

function listMentions(): MentionList {
  const { list } = clientApi().masto.v1.notifications;
  return {
    open() {
      const pages = new Paginator(list.$raw, { ...TALK, limit: PAGE_SIZE });
      return {
        async next() {
          const { done, value = [] } = await pages.next();
          if (done) return {};
          const posts = filterNotifications<ServerNotification>(value).map(({ status }) => status);
          return { value: { posts, newestID: value[0]?.id } };
        },
      };
    },
    hasNewer: async (sinceId) => (await list({ ...TALK, limit: 1, sinceId }))[0]?.id,
  };
}

function listConversations(): MentionList {
  const { list } = clientApi().masto.v1.conversations;
  const getPost = ({ lastStatus }: mastodon.v1.Conversation) => lastStatus;
  return {
    open() {
      const pages = new Paginator(list.$raw, { limit: PAGE_SIZE });
      return {
        async next() {
          const { done, value = [] } = await pages.next();
          if (done) return {};
          const posts = value.map(getPost);
          return { value: { posts, newestID: posts.find(Boolean)?.id } };
        },
      };
    },
    hasNewer: async (sinceId) => (await list({ limit: 1, sinceId }))[0]?.lastStatus?.id,
  };
}

/** How the user stands to the authors that were met so far */
export type KnownRelationships = Record<string, Relationship>;

async function keepFollowed(posts: StoredStatus[], known: KnownRelationships): Promise<StoredStatus[]> {
  const { instance } = clientApi();
  const others = posts.filter(({ account }) => account && !isCurrentAccount(account.id, instance));
  const found = await fetchRelationships(
    others.map(({ account }) => account),
    known,
  );
  Object.assign(known, found);
  // Without an answer nobody is left out.
  if (others.some(({ account }) => !known[account.id])) throw new Error("Relationships are not known");
  return others.filter(({ account }) => (states.relationships[account.id] ?? known[account.id])?.following);
}

/** What belongs to one load from the top */
interface MentionRun {
  pages: ReturnType<MentionList["open"]>;
  /** A post that mentions and quotes brings two notifications. */
  shown: Set<string>;
  /** The posts of the next page, until it is known whose the user follows */
  arrived?: StoredStatus[];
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
        run.arrived = value.posts.flatMap((post) => {
          if (!post || run.shown.has(post.id)) return [];
          run.shown.add(post.id);
          return [post];
        });
      }
      const posts = onlyFollowings ? await keepFollowed(run.arrived, known) : run.arrived;
      run.arrived = undefined;
      for (const post of posts) saveStatus(post, instance, { sync: true });
      if (posts.length > 0) return { value: posts };
    }
    return { done: true };
  }

  return {
    fetchItems: (isFirst: boolean) => runs.read(isFirst, readOn),
    async checkForUpdates() {
      const { current } = runs;
      const newer = await list.hasNewer(current.newestID);
      if (newer) current.newestID = newer;
      return Boolean(newer);
    },
  };
}
