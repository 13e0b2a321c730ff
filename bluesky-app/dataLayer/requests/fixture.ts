/** What the loaders' tests share: a `Requests` over a real store and an `Api` that the test answers for. */

import type { PostView, PreferenceRecord, ProfileViewBasic } from "../../core/wire.ts";
import { type Api, ApiError, markUnanswered } from "../../network/api.ts";
import type { Backlink, Constellation } from "../../network/constellation.ts";
import { DataStore } from "../dataStore.ts";
import { Preferences } from "../preferences.ts";
import { Requests } from "../requests.ts";
import { createSessionState } from "../sessionState.ts";

type Answers = { [Name in keyof Api]?: unknown };

export interface Setup {
  /** Operations by name. One that is missing fails the loader that asks for it. */
  api?: Answers;
  preferences?: PreferenceRecord[];
  getLinks?: (query: { source: string; subject: string }) => Promise<Backlink[]>;
  onFeedLoaded?: (data: unknown) => Promise<void>;
  loadDraftMedia?: (paths: string[]) => Promise<void>;
}

export function setUpRequests({
  api = {},
  preferences = [],
  getLinks = async () => [],
  onFeedLoaded = async () => {},
  loadDraftMedia = async () => {},
}: Setup = {}): Requests {
  const value = new Preferences(preferences, []);
  return new Requests(
    { isAuthenticated: true, ...api } as unknown as Api,
    new DataStore(createSessionState(null)),
    { requirePreferences: async () => value, requireLabelerDids: async () => value.getLabelerDids() },
    { load: loadDraftMedia },
    { emitAsync: async (_event, data) => onFeedLoaded(data) },
    { getLinks } as unknown as Constellation,
  );
}

/** Answers that the test releases one by one, in any order. */
export class HeldAnswers<Answer> {
  readonly #waiting: ((answer: Answer) => void)[] = [];

  readonly ask = (): Promise<Answer> => new Promise((resolve) => this.#waiting.push(resolve));

  get count(): number {
    return this.#waiting.length;
  }
  release(index: number, answer: Answer): void {
    this.#waiting[index]?.(answer);
  }
}

/** What a request ends with that nobody has answered. */
export function createOutage(error: Error = new TypeError("Failed to fetch")): Error {
  markUnanswered(error);
  return error;
}

/** And what it ends with when the server refuses it. */
export function createRefusal(
  status: number,
  data: object = {},
  headers: Record<string, string> = {},
): ApiError {
  return new ApiError(Object.assign(new Response(null, { status, headers }), { data }));
}

/** Lets everything run that waits for nothing but promises. */
export async function settle(): Promise<void> {
  for (let turn = 0; turn < 50; turn++) await Promise.resolve();
}

/** Without a `$type`, so that it fits every kind of profile view. */
type AnyProfile = Omit<ProfileViewBasic, "$type">;

export function makeProfile(did: string, members: Partial<AnyProfile> = {}): AnyProfile {
  return { did, handle: `${did.replace("did:plc:", "")}.example`, ...members };
}

/** `name` is "author/record key"; the URI follows from it. */
export function makePost(name: string, members: Partial<PostView> & { parent?: string } = {}): PostView {
  const [author = ""] = name.split("/");
  const { parent, ...rest } = members;
  const reference = (uri: string) => ({ uri, cid: "cid" });
  return {
    $type: "app.bsky.feed.defs#postView",
    uri: postUri(name),
    cid: "cid",
    author: makeProfile(`did:plc:${author}`),
    record: {
      $type: "app.bsky.feed.post",
      text: name,
      createdAt: "2026-01-01T00:00:00.000Z",
      ...(parent
        ? { reply: { parent: reference(postUri(parent)), root: reference(postUri("root/1")) } }
        : {}),
    },
    indexedAt: "2026-01-01T00:00:00.000Z",
    ...rest,
  };
}

export function postUri(name: string): string {
  const [author, rkey] = name.split("/");
  return `at://did:plc:${author}/app.bsky.feed.post/${rkey}`;
}
