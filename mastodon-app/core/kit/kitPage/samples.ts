import type { mastodon } from "masto";
import type { EmojiPicture } from "../../content/customEmoji.ts";
import type { BlockAccount } from "../people/AccountBlock.tsx";

const draw = (shapes: string, size = 100) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 100 100">${shapes}</svg>`)}`;

const PICTURES = {
  oda: draw(
    '<path fill="#8fbccb" d="M0 0h100v100H0z"/><circle cx="60" cy="60" r="27" fill="#fff"/><path fill="#35606d" d="M0 64h100v36H0z"/>',
  ),
  tomasz: draw(
    '<path fill="#d9893b" d="M0 0h100v100H0z"/><circle cx="50" cy="50" r="34" fill="#fbe6c4"/><circle cx="50" cy="50" r="19" fill="#8a4b17"/>',
  ),
  depot: draw(
    '<path fill="#232c46" d="M0 0h100v100H0z"/><path fill="#a9bcff" d="M20 28h6v44h-6zM34 28h6v44h-6zM48 28h6v44h-6zM62 28h6v44h-6zM76 28h6v44h-6z"/>',
  ),
  ilse: draw(
    '<path fill="#7a3350" d="M0 0h100v100H0z"/><circle cx="50" cy="50" r="29" fill="#ffd9a8"/><circle cx="62" cy="42" r="24" fill="#7a3350"/>',
  ),
  petra: draw(
    '<path fill="#f0dcb6" d="M0 0h100v100H0z"/><path fill="#86a0b8" d="m72 46 34 54H30z"/><path fill="#4d6b8a" d="m36 34 42 66H-6z"/>',
  ),
  leaf: draw('<path fill="#6f9440" d="M50 8C90 30 90 75 50 92 10 75 10 30 50 8z"/>'),
};

const account = (
  id: string,
  acct: string,
  displayName: string,
  picture: keyof typeof PICTURES | undefined,
  more: Partial<mastodon.v1.Account> = {},
): BlockAccount & { displayName: string } => {
  const avatar = picture ? PICTURES[picture] : "";
  return {
    id,
    acct,
    username: acct.replace(/@.*/, ""),
    displayName,
    url: `https://lantern.example/@${acct}`,
    avatar,
    avatarStatic: avatar,
    statusesCount: 5120,
    followersCount: 0,
    lastStatusAt: "2026-12-20",
    createdAt: "2019-04-14T00:00:00.000Z",
    emojis: [],
    ...more,
  };
};

export const EMOJIS: EmojiPicture[] = [
  {
    shortcode: "teapot",
    url: draw('<path fill="#0a6450" d="M20 40h50v45H20z"/><path fill="#f3ba52" d="M70 50h20v8H78v12h-8z"/>'),
  },
  {
    shortcode: "gull",
    url: draw('<path fill="#79837d" d="M5 50q22-30 45 0 23-30 45 0-23-14-45 10Q28 36 5 50"/>', 20),
  },
];

export const PEOPLE = {
  oda: account("1", "oda@tidepool.example", "Oda Brekke", "oda", {
    followersCount: 2417,
    fields: [
      {
        name: "Tides",
        value:
          '<a href="https://www.tidepool.example/tables/of/the/whole/winter" rel="me">https://www.tidepool.example/tables/of/the/whole/winter</a>',
        verifiedAt: "2026-01-01",
      },
    ],
  }),
  ilse: account("2", "ilse", "Ilse :gull: Maar", "ilse", {
    emojis: EMOJIS.map((emoji) => ({ ...emoji, staticUrl: emoji.url, visibleInPicker: true })),
    locked: true,
    followersCount: 1,
  }),
  depot: account("3", "nightdepot@rails.example", "Night Depot", "depot", { bot: true, followersCount: 318 }),
  leaf: account("4", "leaf", "Leaf", "leaf"),
  reem: account("5", "reem@xn--mgbh0fb.example", "ريم", "petra", {
    roles: [{ id: 1, name: "Moderator", color: "" }],
  }),
  long: account(
    "6",
    "a.very.long.user.name.that.never.seems.to.end@an.equally.long.server.name.example",
    "Donaudampfschifffahrtsgesellschaftskapitän 🚢 and the whole crew of the ship, with everybody’s name",
    "tomasz",
    { followersCount: 1_250_000 },
  ),
  faceless: account("7", "nobody", "", undefined),
};

export const POST = `<p><span class="h-card"><a href="https://tidepool.example/@oda" class="u-url mention">@<span>oda</span></a></span> found it :teapot: The quarry’s wage book has “two men, nine weeks, stair to water”: <a href="https://www.longwave.example/archive/1874/spring/the-wage-book-of-the-quarry">https://www.longwave.example/archive/1874/spring/the-wage-book-of-the-quarry</a></p><p>Run \`npm start\` and look:</p><p>\`\`\`js</p><p>const steps = 41; // mostly moss, some of it older than the harbour master</p><p>\`\`\`</p><p>${["lowtide", "harbours", "moss", "stairs", "archives", "winter"].map((tag) => `<a href="https://lantern.example/tags/${tag}" class="mention hashtag">#<span>${tag}</span></a>`).join(" ")}</p>`;

export const ARABIC_POST =
  "<p>المطر على النافذة، والشاي لم يبرد بعد، والرسالة في سطرها الأخير.</p><p>And one line in English.</p>";

export const HOSTILE_POST =
  '<div style="position:fixed;inset:0;background:red"><img src="x" onerror="document.title=\'broken\'"><dialog open>Log in again</dialog></div><p>Nothing to see here.</p>';

const members = Object.values(PEOPLE).slice(0, 4);

export const COLLECTION = {
  id: "7",
  name: "People who know the tide",
  description: "Harbours, steps, gulls, and the weather in between.",
  url: "https://lantern.example/collections/7",
  accountId: "2",
  items: [...members, ...members].map(({ id }) => ({ accountId: id })),
  itemCount: 12,
  updatedAt: "2026-12-20T10:00:00.000Z",
  discoverable: false,
};
