/*
 * Maps the short names of pictograms to loaders for their drawings, some with a turn, a flip or a
 * mark for right-to-left pages. The few drawings imported here at the top are part of this module
 * and need no further request; all others come out of one module that is imported when a loader
 * first needs it. Both kinds of loader are async and give `{ glyph }`, so whoever draws an icon
 * needn't know which it has. Names that come as plain strings go through `findIcon`.
 */
import { lazyCode } from "../../util/lazyCode.ts";
import type { Glyph, GlyphLoader, IconEntry } from "./glyph.ts";
import { glyph as back } from "./glyphs/chevron-left.ts";
import { glyph as home } from "./glyphs/home.ts";
import { glyph as menu } from "./glyphs/menu.ts";
import { glyph as more } from "./glyphs/more.ts";
import { glyph as notification } from "./glyphs/notification.ts";
import { glyph as x } from "./glyphs/x.ts";

/**
 * The one import behind all fetched drawings. They arrive together, so the first icon that needs
 * one brings the rest along, and a failed import concerns every one of them.
 */
const others = lazyCode(async () => (await import("./drawings.ts")).drawings);

/**
 * Calling this with a name loads nothing yet; it returns the function that will. The registry can
 * therefore be built at startup without asking for a single drawing. The name is that of the
 * drawing, which may differ from the icon's: "popout" and "popin" both take "external", and
 * "minimize" takes "chevron-down".
 */
const fetched =
  (name: string): GlyphLoader =>
  async () => {
    // The drawings are keyed by the path of their file, so "heart" is looked up as
    // "./glyphs/heart.ts". The compiler can't check such a key: a misspelt name shows itself when
    // the icon is loaded, as the error below with the name in it.
    const glyph = (await others.load())[`./glyphs/${name}.ts`];
    if (!glyph) throw new Error(`No drawing "${name}"`);
    return { glyph };
  };

/** For what the page begins with, and what leads out of a sheet or a page: whoever has lost the network still sees it. */
const keepHere =
  (glyph: Glyph): GlyphLoader =>
  async () => ({ glyph });

/** Every pictogram of the client by its short name. Most drawings are fetched after the first posts. */
export const ICONS = {
  x: keepHere(x),
  heart: fetched("heart"),
  bookmark: fetched("bookmark"),
  "check-circle": fetched("check-circle"),
  "x-circle": fetched("x-circle"),
  transfer: fetched("transfer"),
  rocket: fetched("rocket"),
  "arrow-left": { module: fetched("arrow-left"), rtl: true },
  "arrow-right": { module: fetched("arrow-right"), rtl: true },
  "arrow-up": fetched("arrow-up"),
  "arrow-down": fetched("arrow-down"),
  earth: fetched("earth"),
  lock: fetched("lock"),
  unlock: fetched("unlock"),
  "eye-close": fetched("eye-close"),
  "eye-open": fetched("eye-open"),
  message: fetched("message"),
  comment: { module: fetched("comment"), rtl: true },
  comment2: { module: fetched("comment2"), rtl: true },
  home: keepHere(home),
  notification: keepHere(notification),
  follow: fetched("follow"),
  "follow-add": fetched("follow-add"),
  poll: [fetched("poll"), "90deg"],
  pencil: fetched("pencil"),
  quill: fetched("quill"),
  at: fetched("at"),
  attachment: fetched("attachment"),
  upload: fetched("upload"),
  gear: fetched("gear"),
  more: keepHere(more),
  more2: fetched("more2"),
  external: { module: fetched("external"), rtl: true },
  popout: { module: fetched("external"), rtl: true },
  popin: { module: fetched("external"), rotate: "180deg", rtl: true },
  plus: fetched("plus"),
  "chevron-left": { module: keepHere(back), rtl: true },
  "chevron-right": { module: fetched("chevron-right"), rtl: true },
  "chevron-down": fetched("chevron-down"),
  reply: { module: fetched("reply"), rotate: "180deg", flip: "horizontal", rtl: true },
  thread: fetched("thread"),
  group: { module: fetched("group"), rtl: true },
  bot: fetched("bot"),
  menu: keepHere(menu),
  list: { module: fetched("list"), rtl: true },
  search: fetched("search"),
  hashtag: fetched("hashtag"),
  info: fetched("info"),
  shortcut: fetched("shortcut"),
  user: fetched("user"),
  following: fetched("following"),
  pin: fetched("pin"),
  unpin: [fetched("pin"), "180deg"],
  bus: fetched("bus"),
  link: fetched("link"),
  history: fetched("history"),
  share: fetched("share"),
  sparkles: fetched("sparkles"),
  sparkles2: fetched("sparkles2"),
  exit: { module: fetched("exit"), rtl: true },
  translate: fetched("translate"),
  play: fetched("play"),
  trash: fetched("trash"),
  mute: { module: fetched("mute"), rtl: true },
  unmute: { module: fetched("unmute"), rtl: true },
  block: fetched("block"),
  unblock: [fetched("block"), "180deg"],
  flag: fetched("flag"),
  time: fetched("time"),
  refresh: fetched("refresh"),
  emoji2: fetched("emoji2"),
  filter: fetched("filter"),
  filters: fetched("filters"),
  chart: fetched("chart"),
  react: fetched("react"),
  layout4: { module: fetched("layout4"), rtl: true },
  layout5: fetched("layout5"),
  announce: { module: fetched("announce"), rtl: true },
  alert: fetched("alert"),
  round: fetched("round"),
  "round-line": fetched("round-line"),
  "arrow-up-circle": fetched("arrow-up-circle"),
  "arrow-down-circle": fetched("arrow-down-circle"),
  clipboard: { module: fetched("clipboard"), rtl: true },
  "account-edit": fetched("account-edit"),
  "account-warning": fetched("account-warning"),
  "account-add": fetched("account-add"),
  keyboard: fetched("keyboard"),
  cloud: fetched("cloud"),
  month: { module: fetched("month"), rtl: true },
  media: fetched("media"),
  speak: fetched("speak"),
  building: fetched("building"),
  history2: { module: fetched("history2"), rtl: true },
  document: fetched("document"),
  "arrows-right": { module: fetched("arrows-right"), rtl: true },
  code: fetched("code"),
  copy: fetched("copy"),
  quote: { module: fetched("quote"), rtl: true },
  quote2: { module: fetched("quote2"), rtl: true },
  settings: fetched("settings"),
  "heart-break": fetched("heart-break"),
  "user-x": fetched("user-x"),
  minimize: fetched("chevron-down"),
  celebrate: fetched("celebrate"),
  schedule: fetched("schedule"),
  day: fetched("day"),
  camera: fetched("camera"),
  endorsement: { module: fetched("endorsement"), rtl: true },
  formula: fetched("formula"),
  edit: fetched("edit"),
  "zoom-in": fetched("zoom-in"),
  "zoom-out": fetched("zoom-out"),
  "cursor-hand": fetched("cursor-hand"),
  qrcode: fetched("qrcode"),
  scan: fetched("scan"),
  note: fetched("note"),
  grid: fetched("grid"),
  moon: { module: fetched("moon"), flip: "horizontal" },
  "arrow-up-top": fetched("arrow-up-top"),
  collections: fetched("collections"),
} satisfies Record<string, IconEntry>;

/**
 * The exact names, as `satisfies` checks the entries without widening the keys. With a type
 * annotation on `ICONS` instead, this would be any string.
 */
export type IconName = keyof typeof ICONS;

/**
 * The same object under a wider type, so that it can be indexed with a string that isn't known to
 * be an icon's name.
 */
const entries: Record<string, IconEntry> = ICONS;

/** Nothing for a name that the registry lacks, such as one from an old setting. */
export function findIcon(name: string | undefined): IconEntry | undefined {
  // `hasOwn` keeps out what every object inherits: "constructor" would otherwise yield a function
  // in place of an entry. The check for undefined comes first because `hasOwn` would turn it into
  // the text "undefined" and look for that.
  return name !== undefined && Object.hasOwn(entries, name) ? entries[name] : undefined;
}
