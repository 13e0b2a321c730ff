import { toDate } from "../entities/account.ts";
import { extractEmojis } from "../entities/emojis.ts";
import { writeText } from "../text.ts";
import type { World } from "../world.ts";
import { type ApiRoutes, notFound, requireViewer } from "./ask.ts";

interface Announcement {
  id: string;
  text: string;
  hoursOld: number;
  hoursSinceEdit?: number;
}

const ANNOUNCEMENTS: Announcement[] = [
  {
    id: "2",
    text: "The server moves to a new machine on Sunday at 8:00. It may be quiet for ten minutes. :teapot:",
    hoursOld: 26,
    hoursSinceEdit: 20,
  },
  {
    id: "1",
    text: "Lantern turns seven. @greta has baked something; come to the lighthouse on Friday. #lantern",
    hoursOld: 96,
  },
];

const startedAtMs = Date.now();
const readOf = new WeakMap<World, Set<string>>();

export const announcementRoutes: ApiRoutes = {
  "GET /api/v1/announcements": (ask) => {
    const viewer = requireViewer(ask).uri;
    const { world, server } = ask;
    return ANNOUNCEMENTS.map(({ id, text, hoursOld, hoursSinceEdit }) => {
      const { html, mentions, tags } = writeText(world, server, text);
      return {
        id,
        content: html,
        starts_at: null,
        ends_at: null,
        all_day: false,
        published_at: toDate(startedAtMs - hoursOld * 3_600_000),
        updated_at: toDate(startedAtMs - (hoursSinceEdit ?? hoursOld) * 3_600_000),
        read: readOf.get(world)?.has(`${viewer} ${id}`) ?? false,
        mentions: mentions.map((actor) => ({
          id: server.learnActor(actor),
          username: actor.username,
          url: world.getProfileUrl(actor),
          acct: actor.username,
        })),
        statuses: [],
        tags: tags.map((name) => ({
          id: name.toLowerCase(),
          name: name.toLowerCase(),
          url: `${server.origin}/tags/${name.toLowerCase()}`,
        })),
        emojis: extractEmojis(server, text),
        reactions: [{ name: "🎂", count: 4, me: false }],
      };
    });
  },
  "POST /api/v1/announcements/:id/dismiss": (ask) => {
    const viewer = requireViewer(ask).uri;
    if (!ANNOUNCEMENTS.some(({ id }) => id === ask.params.id)) throw notFound();
    const read = readOf.get(ask.world) ?? new Set<string>();
    readOf.set(ask.world, read.add(`${viewer} ${ask.params.id}`));
    return {};
  },
};
