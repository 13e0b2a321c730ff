import { createRandom } from "../../shared/random.ts";
import { encodeRecordKey } from "../recordKey.ts";
import {
  type ChatStore,
  type Conversation,
  createDirectId,
  type Group,
  type Member,
  type Message,
} from "../services/chat/store.ts";
import type { WrittenPost } from "./posts.ts";
import type { Seeder } from "./writer.ts";

interface Line {
  by?: string;
  text?: string;
  /** Minutes after the line before it. */
  wait?: number;
  /** "emoji by" each. */
  reactions?: string[];
  /** How many lines before this one stands what it answers. */
  answers?: number;
  quotes?: string;
  joinCode?: string;
  isDeleted?: boolean;
  event?: { type: string } & Record<string, string>;
}

interface Chat {
  with: string;
  /** Minutes ago of the last line. */
  ago: number;
  lines: Line[];
  unread?: number;
  isMuted?: boolean;
  isRequest?: boolean;
  group?: {
    name: string;
    owner: string;
    code?: string;
    requiresApproval?: boolean;
    lockStatus?: Group["lockStatus"];
    requests?: string[];
  };
}

const say = (by: string, text: string, more: Line = {}): Line => ({ by, text, ...more });

const CHATS: Chat[] = [
  {
    with: "jonas",
    ago: 9,
    unread: 2,
    lines: [
      say("marta", "Did the ferry people really call you out over row 14?", { wait: 1600 }),
      say("jonas", "In public. In front of the pigeon.", { reactions: ["😆 marta"] }),
      say("jonas", "I have my pride, Marta."),
      say("marta", "You have flour on your pride.", { answers: 1, reactions: ["❤️ jonas", "👀 jonas"] }),
      say("jonas", "😂😂😂"),
      say("jonas", "Look what Aiko wrote. I read it out loud in the bakery.", { wait: 320, quotes: "cup" }),
      say("marta", "I know. I had to put my coffee down."),
      say("jonas", "Also: there is a group for bread emergencies now. https://bsky.app/chat/breadsos", {
        wait: 45,
        joinCode: "breadsos",
      }),
      say("marta", "What counts as an emergency?", { wait: 3 }),
      say("jonas", "No bread."),
      say("jonas", "Two loaves are on the 14:10 for you, ask at pier 3, they know.", { wait: 90 }),
      say("jonas", "Don't let Otto carry them.", { wait: 1 }),
    ],
  },
  {
    with: "aiko",
    ago: 180,
    lines: [
      say("aiko", "海の色、テスト7番に決めました。", { wait: 900 }),
      say("marta", "きれい！ That is the sea at nine in the morning, exactly.", { reactions: ["❤️ aiko"] }),
      say("aiko", "🌊"),
      say("marta", "I'll bring you a jar of it.", { wait: 12 }),
      say("marta", "(of sea)", { isDeleted: true }),
      say("aiko", "Please bring the pigeon, too. 鳩もお願いします。", { wait: 40, reactions: ["😆 marta"] }),
    ],
  },
  {
    with: "reem",
    ago: 1500,
    lines: [
      say("reem", "صباح الخير! هل وصلتكِ الرسومات؟", { wait: 60 }),
      say("marta", "وصلت! The blue door is my favourite."),
      say("reem", "هي الأولى التي رسمتها. ستأتين في الربيع؟", { reactions: ["👍 marta"] }),
    ],
  },
  {
    with: "samir",
    ago: 1400,
    unread: 3,
    isMuted: true,
    lines: ["DID YOU SEE IT", "MARTA", "he was ONSIDE"].map((text) => say("samir", text)),
  },
  {
    with: "quiet",
    ago: 700,
    unread: 1,
    isRequest: true,
    lines: [say("quiet", "Hello. I liked your picture of the wake. That is all.")],
  },
  {
    with: "lotte",
    ago: 12000,
    lines: [
      say("marta", "Is the thermos still yours to give?"),
      say("lotte", "It is on the pier, under the blue box.", { reactions: ["❤️ marta"] }),
    ],
  },
  {
    with: "commons quiet spoilers",
    ago: 2000,
    unread: 1,
    isRequest: true,
    group: { name: "Welcome aboard", owner: "commons" },
    lines: [say("commons", "Say hello if you like, or just read along.")],
  },
  {
    with: "kettle jonas ines devika aiko",
    ago: 34,
    unread: 4,
    group: { name: "Thursday tea 🫖", owner: "kettle", code: "tea4all" },
    lines: [
      { event: { type: "AddMember", member: "devika", addedBy: "kettle", role: "standard" }, wait: 4000 },
      { event: { type: "EditGroup", oldName: "Reading group", newName: "Thursday tea 🫖" }, wait: 5 },
      say("kettle", "Who brings what on Thursday?", { wait: 1400 }),
      say("ines", "Tarts. The ceiling survived.", {
        reactions: ["❤️ marta", "❤️ jonas", "❤️ kettle", "😆 devika", "👀 aiko"],
      }),
      say("jonas", "Bread, obviously."),
      say("devika", "मैं चाय और एक सवाल लाऊँगी। (Tea and one question.)", { wait: 30 }),
      say("marta", "I'll read the chapter with the storm, if nobody minds gull voices.", {
        answers: 4,
        reactions: ["👍 kettle", "👍 ines"],
      }),
      { event: { type: "MemberJoin", member: "aiko", role: "standard" }, wait: 200 },
      say("aiko", "Cups for everybody. 割れても大丈夫。", { wait: 2 }),
      say("kettle", "We have never been this well equipped."),
      say("ines", "Has anybody actually read the chapter?", { answers: 4, wait: 25 }),
      say("jonas", "🍞"),
    ],
  },
  {
    with: "ferry pavel tomas vasko",
    ago: 5000,
    group: {
      name: "Window seats",
      owner: "marta",
      code: "windows",
      requiresApproval: true,
      requests: ["ngozi"],
    },
    lines: [
      say("marta", "For everyone who looks out. Post what you see."),
      say("tomas", "Fog. Beautiful fog."),
      say("vasko", "A lighthouse. Allegedly."),
      say("pavel", "Clouds. Less beautiful clouds."),
    ],
  },
  {
    with: "aiko wren",
    ago: 9000,
    group: { name: "Kiln trip (that was lovely)", owner: "aiko", lockStatus: "locked" },
    lines: [
      say("wren", "home. clay everywhere. worth it"),
      { event: { type: "LockConvo", lockedBy: "aiko" } },
    ],
  },
];

/** A chat that went on for years. */
const LONG_CHAT_MESSAGES = 5000;
const DOG_TALK =
  "Woof.|Stick?|Stick!|Is it walk?|🐿️|The postman was here. I said things.|Sandwich?|I heard the fridge.|You left for eleven minutes. Eleven.|🐕❤️|Sorry about the shoe.".split(
    "|",
  );
const HUMAN_TALK =
  "Good boy.|Not now, Otto.|In ten minutes.|That was my shoe.|Who taught you to type?|Yes. Walk.|No sandwich.|❤️|Did you roll in something again?|The squirrel lives there, leave it be.".split(
    "|",
  );

function createLongChat(): Line[] {
  const random = createRandom("otto");
  return Array.from({ length: LONG_CHAT_MESSAGES }, () => {
    const by = random() > 0.45 ? "otto" : "marta";
    const texts = by === "otto" ? DOG_TALK : HUMAN_TALK;
    return say(by, texts[Math.floor(random() * texts.length)] ?? "Woof.", {
      wait: Math.ceil(random() ** 4 * 900),
    });
  });
}

const OTHER_GROUPS: Chat[] = [
  {
    with: "jonas ines otto",
    ago: 300,
    group: { name: "Bread emergencies", owner: "jonas", code: "breadsos" },
    lines: [say("ines", "No bread."), say("jonas", "On my way.")],
  },
];

export function writeChats(seeder: Seeder, posts: WrittenPost[], store: ChatStore): void {
  const getDid = (name: string) => seeder.get(name).did;
  const chats = [...CHATS, { with: "otto", ago: 2600, lines: createLongChat() }];
  const all = [
    ...chats.map((chat) => ({ ...chat, names: ["marta", ...chat.with.split(" ")] })),
    ...OTHER_GROUPS.map((chat) => ({ ...chat, names: chat.with.split(" ") })),
  ];

  for (const chat of all) {
    const { names, group, lines, ago, unread = 0 } = chat;
    let timeMs = seeder.nowMs - (ago + lines.slice(1).reduce((sum, { wait = 1 }) => sum + wait, 0)) * 60_000;
    const messages = lines.map((line, position): Message => {
      if (position > 0) timeMs += (line.wait ?? 1) * 60_000;
      const sentAt = new Date(timeMs).toISOString();
      const rev = encodeRecordKey(timeMs * 1000 + position);
      const { by, text, reactions, answers, quotes, joinCode, isDeleted, event } = line;
      if (event) {
        const people = Object.entries(event).filter(([name]) => name === "member" || name.endsWith("By"));
        const dids = Object.fromEntries(people.map(([name, value]) => [name, getDid(value)]));
        return { id: rev, rev, sentAt, event: { ...event, ...dids } };
      }
      const quoted = posts.find(({ seed }) => seed.id === quotes)?.ref;
      const facets = text && seeder.findFacets(text);
      return {
        id: rev,
        rev,
        sentAt,
        sender: getDid(by ?? "marta"),
        text: text ?? "",
        ...(facets ? { facets } : {}),
        ...(quotes && quoted ? { embed: { $type: "app.bsky.embed.record", record: quoted } } : {}),
        ...(joinCode ? { embed: { $type: "chat.bsky.embed.joinLink", code: joinCode } } : {}),
        ...(isDeleted ? { isDeleted } : {}),
        ...(reactions
          ? {
              reactions: reactions.map((reaction, order) => {
                const [value = "", sender = ""] = reaction.split(" ");
                return {
                  value,
                  sender: getDid(sender),
                  createdAt: new Date(timeMs + (order + 1) * 20_000).toISOString(),
                };
              }),
            }
          : {}),
        ...(answers ? { replyTo: String(position - answers) } : {}),
      };
    });
    for (const message of messages) {
      if (message.replyTo) message.replyTo = messages[Number(message.replyTo)]?.id;
    }
    const lastRev = messages.at(-1)?.rev ?? "";
    const members = names.map((name): Member => {
      const isMarta = name === "marta";
      return {
        did: getDid(name),
        status: isMarta && chat.isRequest ? "request" : "accepted",
        readRev: isMarta ? (messages.at(-1 - unread)?.rev ?? "") : lastRev,
        fromRev: "",
        ...(isMarta && chat.isMuted ? { isMuted: true } : {}),
        ...(group ? createGroupRole(name, group.owner, getDid) : {}),
      };
    });
    const firstSentAt = messages[0]?.sentAt ?? "";
    const conversation: Conversation = {
      id: group ? (messages[0]?.id ?? "") : createDirectId(getDid("marta"), getDid(chat.with)),
      rev: lastRev,
      members,
      messages,
      ...(group ? { group: createGroup(group, firstSentAt, getDid) } : {}),
    };
    store.add(conversation);
  }
}

function createGroupRole(name: string, owner: string, getDid: (name: string) => string): Partial<Member> {
  return name === owner ? { role: "owner" } : { role: "standard", addedBy: getDid(owner) };
}

function createGroup(
  {
    name,
    code,
    requiresApproval = false,
    lockStatus = "unlocked",
    requests = [],
  }: NonNullable<Chat["group"]>,
  createdAt: string,
  getDid: (name: string) => string,
): Group {
  return {
    name,
    createdAt,
    lockStatus,
    joinRequests: requests.map((each) => ({ did: getDid(each), requestedAt: createdAt })),
    ...(code ? { joinLink: { code, createdAt, isEnabled: true, requiresApproval, joinRule: "anyone" } } : {}),
  };
}
