import { ServiceError } from "../router.ts";
import {
  addMessage,
  type ChatCall,
  type ChatMethod,
  createMember,
  getText,
  requireReachable,
} from "./conversations.ts";
import type { Conversation, Group } from "./store.ts";
import { MEMBER_LIMIT } from "./views.ts";

type OwnerChange = (
  group: Group,
  more: { conversation: Conversation; body: Record<string, unknown>; caller: string },
) => { type: string } & Record<string, unknown>;

async function findOwned({ readJson, store, caller }: ChatCall) {
  const body = await readJson();
  const { conversation, member } = store.find(getText(body, "convoId"), caller);
  if (!conversation.group) throw new ServiceError("InvalidConvo", "Convo is not a group");
  if (member.role !== "owner") throw new ServiceError("InsufficientRole", "Only the owner can do this");
  return { body, conversation, group: conversation.group };
}

function changeByOwner(change: OwnerChange, answerWith: "convo" | "joinLink" = "convo"): ChatMethod {
  return async (call) => {
    const { body, conversation, group } = await findOwned(call);
    addMessage(call.store, conversation, {
      event: change(group, { conversation, body, caller: call.caller }),
    });
    if (answerWith === "joinLink" && group.joinLink) return { joinLink: call.views.joinLink(group.joinLink) };
    return { convo: await call.views.conversation(conversation) };
  };
}

function requireLink({ joinLink }: Group) {
  if (!joinLink) throw new ServiceError("NoJoinLink", "The group has no join link");
  return joinLink;
}

function setLock(lockStatus: Group["lockStatus"], type: string, by: string): ChatMethod {
  return changeByOwner((group, { caller }) => {
    group.lockStatus = lockStatus;
    return { type, [by]: caller };
  });
}

function join(
  { store }: ChatCall,
  conversation: Conversation,
  did: string,
  more: { addedBy?: string; approvedBy?: string },
): void {
  const { addedBy, approvedBy } = more;
  conversation.members.push(
    createMember(did, store.createRev(), { role: "standard", ...(addedBy ? { addedBy } : {}) }),
  );
  const event = addedBy
    ? { type: "AddMember", member: did, addedBy, role: "standard" }
    : { type: "MemberJoin", member: did, role: "standard", ...(approvedBy ? { approvedBy } : {}) };
  addMessage(store, conversation, { event });
}

function getDids(body: Record<string, unknown>): string[] {
  return Array.isArray(body.members) ? body.members.map(String) : [];
}

async function requireInvitable(call: ChatCall, dids: string[]): Promise<void> {
  for (const did of dids) {
    await requireReachable(call, did).catch((error: unknown) => {
      const isClosed = error instanceof ServiceError && error.body.error === "MessagesDisabled";
      throw isClosed ? new ServiceError("UserForbidsGroups", "User does not allow group chats") : error;
    });
  }
}

async function answerRequest(call: ChatCall, isApproved: boolean): Promise<unknown> {
  const { body, conversation, group } = await findOwned(call);
  const did = getText(body, "member");
  if (!group.joinRequests.some((request) => request.did === did))
    throw new ServiceError("InvalidJoinRequest", "No such request");
  group.joinRequests = group.joinRequests.filter((request) => request.did !== did);
  if (isApproved) join(call, conversation, did, { approvedBy: call.caller });
  else call.store.save();
  return { convo: await call.views.conversation(conversation) };
}

export const groupMethods: Record<string, ChatMethod> = {
  async "group.createGroup"(call) {
    const { readJson, store, caller, views } = call;
    const body = await readJson();
    const name = getText(body, "name").trim();
    const dids = [...new Set(getDids(body))].filter((did) => did !== caller);
    if (!name) throw new ServiceError("InvalidRequest", "Input/name must not be empty");
    if (!(await views.find(caller))?.displayName) {
      throw new ServiceError("NewAccountCannotCreateGroup", "Account is too new to create a group");
    }
    if (dids.length >= MEMBER_LIMIT) throw new ServiceError("MemberLimitReached", "Too many members");
    views.prepare(dids);
    await requireInvitable(call, dids);
    const rev = store.createRev();
    const follows = await Promise.all(
      dids.map(async (did) => Boolean((await views.find(did))?.viewer?.followedBy)),
    );
    const conversation: Conversation = {
      id: rev,
      rev,
      members: [
        createMember(caller, rev, { role: "owner" }),
        ...dids.map((did, position) =>
          createMember(did, rev, {
            role: "standard",
            addedBy: caller,
            status: follows[position] ? "accepted" : "request",
          }),
        ),
      ],
      messages: [],
      group: { name, createdAt: new Date().toISOString(), lockStatus: "unlocked", joinRequests: [] },
    };
    store.add(conversation);
    store.record(conversation, "BeginConvo");
    return { convo: await views.conversation(conversation) };
  },
  "group.editGroup": changeByOwner((group, { body }) => {
    const oldName = group.name;
    group.name = getText(body, "name");
    return { type: "EditGroup", oldName, newName: group.name };
  }),
  async "group.addMembers"(call) {
    const { body, conversation } = await findOwned(call);
    const dids = getDids(body).filter((did) => !conversation.members.some((member) => member.did === did));
    if (conversation.members.length + dids.length > MEMBER_LIMIT) {
      throw new ServiceError("MemberLimitReached", "Too many members");
    }
    await requireInvitable(call, dids);
    for (const did of dids) join(call, conversation, did, { addedBy: call.caller });
    return { convo: await call.views.conversation(conversation) };
  },
  async "group.removeMembers"(call) {
    const { body, conversation } = await findOwned(call);
    for (const did of getDids(body)) {
      if (did === call.caller) continue;
      addMessage(call.store, conversation, {
        event: { type: "RemoveMember", member: did, removedBy: call.caller },
      });
      conversation.members = conversation.members.filter((member) => member.did !== did);
    }
    return { convo: await call.views.conversation(conversation) };
  },
  "group.createJoinLink": changeByOwner((group, { conversation: { rev }, body }) => {
    if (group.joinLink?.isEnabled)
      throw new ServiceError("EnabledJoinLinkAlreadyExists", "There is a join link");
    group.joinLink = {
      code: rev.slice(-7),
      createdAt: new Date().toISOString(),
      isEnabled: true,
      requiresApproval: body.requireApproval === true,
      joinRule: body.joinRule === "followedByOwner" ? "followedByOwner" : "anyone",
    };
    return { type: "CreateJoinLink" };
  }, "joinLink"),
  "group.editJoinLink": changeByOwner((group, { body }) => {
    const link = requireLink(group);
    if (typeof body.requireApproval === "boolean") link.requiresApproval = body.requireApproval;
    if (body.joinRule === "anyone" || body.joinRule === "followedByOwner") link.joinRule = body.joinRule;
    return { type: "EditJoinLink" };
  }, "joinLink"),
  "group.enableJoinLink": changeByOwner((group) => {
    requireLink(group).isEnabled = true;
    return { type: "EnableJoinLink" };
  }, "joinLink"),
  "group.disableJoinLink": changeByOwner((group) => {
    requireLink(group).isEnabled = false;
    return { type: "DisableJoinLink" };
  }, "joinLink"),
  async "group.getJoinLinkPreviews"({ query, views }) {
    return {
      joinLinkPreviews: await Promise.all(query.getAll("codes").map((code) => views.joinLinkPreview(code))),
    };
  },
  async "group.requestJoin"(call) {
    const { readJson, store, caller, views } = call;
    const code = getText(await readJson(), "code");
    const conversation = store.conversations.find(({ group }) => group?.joinLink?.code === code);
    const group = conversation?.group;
    if (!conversation || !group?.joinLink) throw new ServiceError("InvalidCode", "Invalid join code");
    if (!group.joinLink.isEnabled) throw new ServiceError("LinkDisabled", "The join link is disabled");
    if (conversation.members.some(({ did }) => did === caller)) {
      return { status: "joined", convo: await views.conversation(conversation) };
    }
    if (group.lockStatus !== "unlocked") throw new ServiceError("ConvoLocked", "Convo is locked");
    if (conversation.members.length >= MEMBER_LIMIT)
      throw new ServiceError("MemberLimitReached", "The group is full");
    const owner = conversation.members.find(({ role }) => role === "owner");
    if (
      group.joinLink.joinRule === "followedByOwner" &&
      owner &&
      !(await views.find(owner.did))?.viewer?.followedBy
    ) {
      throw new ServiceError("FollowRequired", "Only people whom the owner follows can join");
    }
    if (group.joinLink.requiresApproval) {
      if (!group.joinRequests.some(({ did }) => did === caller)) {
        group.joinRequests.push({ did: caller, requestedAt: new Date().toISOString() });
        store.record(conversation, "OutgoingJoinRequest", { dids: [caller] });
      }
      return { status: "pending" };
    }
    join(call, conversation, caller, {});
    return { status: "joined", convo: await views.conversation(conversation) };
  },
  async "group.listJoinRequests"({ query, store, caller, views }) {
    const { conversation } = store.find(query.get("convoId") ?? "", caller);
    const requests = conversation.group?.joinRequests ?? [];
    return {
      requests: await Promise.all(
        requests.map(async ({ did, requestedAt }) => ({
          convoId: conversation.id,
          requestedAt,
          requestedBy: await views.profile(did),
        })),
      ),
    };
  },
  "group.approveJoinRequest": (call) => answerRequest(call, true),
  "group.rejectJoinRequest": (call) => answerRequest(call, false),
  "convo.lockConvo": setLock("locked", "LockConvo", "lockedBy"),
  "convo.unlockConvo": setLock("unlocked", "UnlockConvo", "unlockedBy"),
};
