import {
  AppBskyFeedGetTimeline,
  AppBskyNotificationListNotifications,
  AppBskyUnspeccedGetTrends,
  ChatBskyActorGetStatus,
  ChatBskyConvoAddReaction,
  ChatBskyConvoGetConvoAvailability,
  ChatBskyConvoGetConvoForMembers,
  ChatBskyConvoGetConvoMembers,
  ChatBskyConvoGetLog,
  ChatBskyConvoGetMessages,
  ChatBskyConvoGetUnreadCounts,
  ChatBskyConvoListConvos,
  ChatBskyConvoSendMessage,
  ChatBskyGroupCreateGroup,
  ChatBskyGroupGetJoinLinkPreviews,
  ChatBskyGroupRequestJoin,
} from "@atcute/bluesky";
import { type BaseSchema, type InferOutput, parse } from "@atcute/lexicons/validations";
import { beforeAll, describe, expect, it } from "vitest";
import { getNetwork } from "../../bluesky-app/flows/network.ts";

interface Method<Output extends BaseSchema> {
  readonly mainSchema: { readonly nsid: string; readonly output: { readonly schema: Output } };
}
type Values = Record<string, string | string[]>;

/** One person, whose answers must all follow the published schemas. */
class Person {
  readonly did: string;
  readonly #token: string;
  readonly #chatDid: string;

  constructor(did: string, token: string, chatDid: string) {
    this.did = did;
    this.#token = token;
    this.#chatDid = chatDid;
  }

  static async signIn(name: string): Promise<Person> {
    const { accounts, urls } = getNetwork();
    const account = accounts.find(({ handle }) => handle === `${name}.test`);
    const response = await fetch(`${urls.dataServer}/xrpc/com.atproto.server.createSession`, {
      method: "POST",
      headers: { "content-type": "application/json" },
      body: JSON.stringify({ identifier: account?.handle, password: account?.password }),
    });
    const session: { did: string; accessJwt: string } = await response.json();
    const { port: servicesPort } = new URL(urls.services);
    return new Person(session.did, session.accessJwt, `did:web:localhost%3A${servicesPort}#bsky_chat`);
  }

  async send(nsid: string, query: Values, body?: unknown): Promise<Response> {
    const search = new URLSearchParams(
      Object.entries(query).flatMap(([name, value]) => [value].flat().map((each) => [name, each])),
    );
    return fetch(`${getNetwork().urls.dataServer}/xrpc/${nsid}?${search}`, {
      method: body ? "POST" : "GET",
      headers: {
        authorization: `Bearer ${this.#token}`,
        ...(nsid.startsWith("chat.") ? { "atproto-proxy": this.#chatDid } : {}),
        ...(body ? { "content-type": "application/json" } : {}),
      },
      ...(body ? { body: JSON.stringify(body) } : {}),
    });
  }

  async #ask<Output extends BaseSchema>(
    { mainSchema }: Method<Output>,
    query: Values,
    body?: unknown,
  ): Promise<InferOutput<Output>> {
    const response = await this.send(mainSchema.nsid, query, body);
    const answer: unknown = await response.json();
    if (!response.ok) throw new Error(`${mainSchema.nsid}: ${JSON.stringify(answer)}`);
    return parse(mainSchema.output.schema, answer);
  }
  get<Output extends BaseSchema>(method: Method<Output>, query: Values = {}) {
    return this.#ask(method, query);
  }
  post<Output extends BaseSchema>(method: Method<Output>, body: unknown) {
    return this.#ask(method, {}, body);
  }
}

let marta: Person;
let hana: Person;
let mei: Person;

beforeAll(async () => {
  [marta, hana, mei] = await Promise.all([
    Person.signIn("marta"),
    Person.signIn("hana"),
    Person.signIn("mei"),
  ]);
});

describe("the seed", () => {
  it("gives Marta a timeline, notifications and trends", async () => {
    const [timeline, notifications, trends] = await Promise.all([
      marta.get(AppBskyFeedGetTimeline),
      marta.get(AppBskyNotificationListNotifications, { limit: "100" }),
      marta.get(AppBskyUnspeccedGetTrends),
    ]);
    expect(timeline.feed.length).toBeGreaterThan(30);
    expect(notifications.notifications.length).toBeGreaterThan(50);
    expect(trends.trends[0]?.actors.length).toBeGreaterThan(0);
  });

  it("gives Marta conversations that follow the schemas, whatever is in them", async () => {
    const { convos } = await marta.get(ChatBskyConvoListConvos, { limit: "50" });
    const kinds = convos.map(({ kind }) => kind?.$type);
    expect(kinds).toContain("chat.bsky.convo.defs#directConvo");
    expect(kinds).toContain("chat.bsky.convo.defs#groupConvo");
    for (const { id } of convos) {
      await marta.get(ChatBskyConvoGetMessages, { convoId: id, limit: "100" });
      await marta.get(ChatBskyConvoGetConvoMembers, { convoId: id });
    }
    await marta.get(ChatBskyConvoGetUnreadCounts);
    expect((await marta.get(ChatBskyActorGetStatus)).canCreateGroups).toBe(true);
  });
});

describe("chats", () => {
  it("delivers messages and reactions by the log, and pages backwards", async () => {
    const { convo } = await hana.get(ChatBskyConvoGetConvoForMembers, { members: [mei.did] });
    const { cursor } = await mei.get(ChatBskyConvoGetLog);
    const sent = [];
    for (const text of ["one", "two", "three"]) {
      sent.push(await hana.post(ChatBskyConvoSendMessage, { convoId: convo.id, message: { text } }));
    }
    const reaction = { convoId: convo.id, messageId: sent[2]?.id, value: "🧗" };
    await mei.post(ChatBskyConvoAddReaction, reaction);

    const log = await mei.get(ChatBskyConvoGetLog, { cursor: cursor ?? "" });
    const types = log.logs
      .filter((entry) => entry.convoId === convo.id)
      .map(({ $type }) => $type?.split("#")[1]);
    expect(types).toEqual(["logCreateMessage", "logCreateMessage", "logCreateMessage", "logAddReaction"]);
    expect((await mei.get(ChatBskyConvoGetLog, { cursor: log.cursor ?? "" })).logs).toEqual([]);

    const newest = await mei.get(ChatBskyConvoGetMessages, { convoId: convo.id, limit: "2" });
    const older = await mei.get(ChatBskyConvoGetMessages, {
      convoId: convo.id,
      limit: "1",
      cursor: newest.cursor ?? "",
    });
    const ids = [...newest.messages, ...older.messages].map((message) => "id" in message && message.id);
    expect(ids).toEqual(sent.map(({ id }) => id).reverse());
  });

  it("lets people into a group by its link and keeps its owner in", async () => {
    const { convo } = await hana.post(ChatBskyGroupCreateGroup, { name: "Playtest", members: [mei.did] });
    const link = await hana.send(
      "chat.bsky.group.createJoinLink",
      {},
      { convoId: convo.id, joinRule: "anyone" },
    );
    const { joinLink }: { joinLink: { code: string } } = await link.json();
    const codes = [joinLink.code, "nothing"];
    const { joinLinkPreviews } = await marta.get(ChatBskyGroupGetJoinLinkPreviews, { codes });
    expect(joinLinkPreviews.map(({ $type }) => $type?.split("#")[1])).toEqual([
      "joinLinkPreviewView",
      "invalidJoinLinkPreviewView",
    ]);
    expect((await marta.post(ChatBskyGroupRequestJoin, { code: joinLink.code })).status).toBe("joined");

    const leave = (person: Person) => person.send("chat.bsky.convo.leaveConvo", {}, { convoId: convo.id });
    expect(await (await leave(hana)).json()).toMatchObject({ error: "OwnerCannotLeave" });
    expect((await leave(marta)).status).toBe(200);
    expect(await (await leave(marta)).json()).toMatchObject({ error: "InvalidConvo" });
  });

  it("refuses whom somebody doesn't want to hear from", async () => {
    const nadia = await Person.signIn("nadia");
    const members = [nadia.did];
    expect((await marta.get(ChatBskyConvoGetConvoAvailability, { members })).canChat).toBe(false);
    const refusal = await marta.send("chat.bsky.convo.getConvoForMembers", { members });
    expect(await refusal.json()).toMatchObject({ error: "BlockedActor" });
  });

  it("answers nobody without a token for the very method", async () => {
    const servicesUrl = getNetwork().urls.services;
    const audience = `did:web:localhost%3A${new URL(servicesUrl).port}`;
    const query = { aud: audience, lxm: "chat.bsky.convo.getLog" };
    const { token }: { token: string } = await (
      await marta.send("com.atproto.server.getServiceAuth", query)
    ).json();
    const call = (method: string, headers = {}) => fetch(`${servicesUrl}/xrpc/${method}`, { headers });
    const authorization = `Bearer ${token}`;
    expect((await call("chat.bsky.convo.getLog")).status).toBe(401);
    expect((await call("chat.bsky.convo.listConvos", { authorization })).status).toBe(401);
    expect((await call("chat.bsky.convo.getLog", { authorization })).status).toBe(200);
  });
});
