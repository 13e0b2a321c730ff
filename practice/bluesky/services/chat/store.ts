import { readFileSync, writeFileSync } from "node:fs";
import { encodeRecordKey } from "../../recordKey.ts";
import { ServiceError } from "../router.ts";

export interface Reaction {
  value: string;
  sender: string;
  createdAt: string;
}

/** A message of a member, or, with `event`, a line about the group itself. */
export interface Message {
  id: string;
  rev: string;
  sentAt: string;
  sender?: string;
  text?: string;
  facets?: unknown;
  embed?: Record<string, unknown>;
  replyTo?: string;
  reactions?: Reaction[];
  isDeleted?: boolean;
  event?: { type: string } & Record<string, unknown>;
}

export interface Member {
  did: string;
  status: "accepted" | "request";
  role?: "owner" | "standard";
  addedBy?: string;
  isMuted?: boolean;
  /** Everything up to this revision is read. */
  readRev: string;
  /** What came before is not shown to this member. */
  fromRev: string;
}

export interface JoinLink {
  code: string;
  createdAt: string;
  isEnabled: boolean;
  requiresApproval: boolean;
  joinRule: "anyone" | "followedByOwner";
}

export interface Group {
  name: string;
  createdAt: string;
  lockStatus: "unlocked" | "locked" | "locked-permanently";
  joinLink?: JoinLink;
  joinRequests: { did: string; requestedAt: string }[];
}

export interface Conversation {
  id: string;
  rev: string;
  members: Member[];
  messages: Message[];
  group?: Group;
}

export interface LogEntry {
  rev: string;
  conversationId: string;
  type: string;
  /** Who sees the entry. */
  dids: string[];
  messageId?: string;
  reaction?: Reaction;
}

interface State {
  conversations: Conversation[];
  log: LogEntry[];
}

const MAX_LOG = 5000;
const SAVE_DELAY_MS = 500;

/** Everybody's conversations, kept in one file. */
export class ChatStore {
  readonly #path: string;
  #state: State = { conversations: [], log: [] };
  #lastRevUs = 0;
  #saving: ReturnType<typeof setTimeout> | undefined;

  constructor(path: string) {
    this.#path = path;
    try {
      this.#state = JSON.parse(readFileSync(path, "utf8"));
    } catch {
      // A new network has no chats yet.
    }
  }

  get conversations(): readonly Conversation[] {
    return this.#state.conversations;
  }
  get log(): readonly LogEntry[] {
    return this.#state.log;
  }

  /** Later than every revision before it. */
  createRev(timeMs = Date.now()): string {
    this.#lastRevUs = Math.max(this.#lastRevUs + 1, timeMs * 1000);
    return encodeRecordKey(this.#lastRevUs);
  }

  /** The conversation, when `did` takes part in it. */
  find(id: string, did: string): { conversation: Conversation; member: Member } {
    const conversation = this.conversations.find((each) => each.id === id);
    const member = conversation?.members.find((each) => each.did === did);
    if (!conversation || !member) throw new ServiceError("InvalidConvo", "Convo not found");
    return { conversation, member };
  }

  findDirect(first: string, second: string): Conversation | undefined {
    return this.conversations.find(({ group, id }) => !group && id === createDirectId(first, second));
  }

  add(conversation: Conversation): void {
    this.#state.conversations.push(conversation);
    this.save();
  }

  /** Notes a change for the members who follow the log. */
  record(conversation: Conversation, type: string, more: Partial<LogEntry> = {}): string {
    const rev = more.rev ?? this.createRev();
    const dids = more.dids ?? conversation.members.map(({ did }) => did);
    this.#state.log.push({ conversationId: conversation.id, type, ...more, rev, dids });
    if (this.#state.log.length > MAX_LOG) this.#state.log.splice(0, this.#state.log.length - MAX_LOG);
    conversation.rev = rev;
    this.save();
    return rev;
  }

  save(): void {
    this.#saving ??= setTimeout(() => this.flush(), SAVE_DELAY_MS);
  }
  flush(): void {
    clearTimeout(this.#saving);
    this.#saving = undefined;
    writeFileSync(this.#path, JSON.stringify(this.#state));
  }
}

/** Two people have one conversation, whoever began it. */
export function createDirectId(first: string, second: string): string {
  const [one = "", other = ""] = [first, second].sort().map((did) => did.slice(-8));
  return `3k${one}${other}`;
}
