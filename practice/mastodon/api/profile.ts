/*
 * Shows and changes the viewer's own profile. Updates go through write, which changes the live
 * actor object and keeps the value of whatever wasn't sent; the routes then differ in how they
 * show that actor. showProfile passes the note and field values through unwrapText, whereas
 * showOwnAccount gives the account form. The two guards for visibility and quote policy are
 * exported for use elsewhere.
 */
import { showOwnAccount } from "../entities/account.ts";
import { storeFile } from "../media.ts";
import { unwrapText, writeText } from "../text.ts";
import type { Actor, QuotePolicy, Visibility } from "../types.ts";
import { showFeaturedTag } from "./accounts.ts";
import { ApiError, type ApiRoutes, type Ask, type Input, requireViewer } from "./ask.ts";

/**
 * The error messages in write repeat both limits as text, so a change here needs one there too.
 */
const MAX_NAME_LENGTH = 30;
const MAX_NOTE_LENGTH = 500;

/**
 * Entries without a name or a value are dropped, which is how a client removes one. The paragraph
 * tags at the very start and end of the value are cut off, since a field is a single line; those
 * between paragraphs stay.
 */
const readFields = ({ input, world, server }: Ask) =>
  input
    .records("fields_attributes")
    .map(({ name, value }) => ({ name: String(name ?? ""), value: String(value ?? "") }))
    .filter(({ name, value }) => name && value)
    .map(({ name, value }) => ({
      name,
      value: writeText(world, server, value).html.replace(/^<p>|<\/p>$/g, ""),
    }));

/**
 * Both guards narrow unknown input, so that writeDefaults can assign it without a cast.
 */
export const isVisibility = (value: unknown): value is Visibility =>
  ["public", "unlisted", "private", "direct"].includes(String(value));
export const isQuotePolicy = (value: unknown): value is QuotePolicy =>
  ["public", "followers", "nobody"].includes(String(value));

/**
 * An unknown visibility or quote policy is ignored without an error. An empty language becomes
 * null, and sensitive is true for true or "true" and false for other values sent. Without a source
 * nothing changes.
 */
function writeDefaults({ defaults }: Actor, input: Input): void {
  const { privacy, quote_policy: quotePolicy, language, sensitive } = input.record("source") ?? {};
  if (isVisibility(privacy)) defaults.visibility = privacy;
  if (isQuotePolicy(quotePolicy)) defaults.quotePolicy = quotePolicy;
  if (language !== undefined) defaults.language = String(language) || null;
  if (sensitive !== undefined) defaults.sensitive = String(sensitive) === "true";
}

async function write(ask: Ask): Promise<Actor> {
  const { input, world, server } = ask;
  const actor = requireViewer(ask);
  const displayName = input.text("display_name") ?? actor.displayName;
  const note = input.text("note");
  // Spreading counts code points, not UTF-16 units: an emoji whose length is 2 counts as one
  // character. Both length checks come before the first assignment, so a text that is too long
  // leaves the actor as it was.
  if ([...displayName].length > MAX_NAME_LENGTH) {
    throw new ApiError(422, "Validation failed: Display name is too long (maximum is 30 characters)");
  }
  if ([...(note ?? "")].length > MAX_NOTE_LENGTH) {
    throw new ApiError(422, "Validation failed: Note character limit of 500 exceeded");
  }
  actor.displayName = displayName;
  // The limit applied to the text as typed; the HTML stored here may be longer.
  if (note !== undefined) actor.note = writeText(world, server, note).html;
  for (const name of ["avatar", "header"] as const) {
    const file = input.file(name);
    // A form sends an empty file for a picture that wasn't chosen, and that must not replace the
    // present one.
    if (file && file.size > 0) {
      if (!file.type.startsWith("image/")) {
        throw new ApiError(422, `Validation failed: ${name} content type is invalid`);
      }
      actor[name] = await storeFile(file);
    }
  }
  // The list is replaced as a whole. The new entries have no verifiedAt, so showProfile gives them
  // a null verified_at.
  if (input.has("fields_attributes")) actor.fields = readFields(ask);
  actor.avatarDescription = input.text("avatar_description") ?? actor.avatarDescription;
  actor.headerDescription = input.text("header_description") ?? actor.headerDescription;
  // With ?? a false that was sent is kept, so a setting can be switched off; || would bring the
  // old value back.
  actor.isLocked = input.flag("locked") ?? actor.isLocked;
  actor.isBot = input.flag("bot") ?? actor.isBot;
  actor.isDiscoverable = input.flag("discoverable") ?? actor.isDiscoverable;
  actor.isIndexable = input.flag("indexable") ?? actor.isIndexable;
  actor.hidesFollows = input.flag("hide_collections") ?? actor.hidesFollows;
  // Tested with has, so that an empty list can clear the domains while a missing one keeps them.
  if (input.has("attribution_domains")) actor.attributionDomains = input.list("attribution_domains");
  writeDefaults(actor, input);
  return actor;
}

function showProfile(ask: Ask, actor: Actor) {
  const { server } = ask;
  // Gives null for a name that starts with "missing", the placeholder that removePicture sets.
  const picture = (name: "avatar" | "header") =>
    actor[name].startsWith("missing") ? null : `${server.origin}/media/${actor[name]}`;
  return {
    id: server.learnActor(actor),
    display_name: actor.displayName,
    note: unwrapText(actor.note),
    fields: actor.fields.map(({ name, value, verifiedAt }) => ({
      name,
      value: unwrapText(value),
      verified_at: verifiedAt ?? null,
    })),
    avatar: picture("avatar"),
    avatar_static: picture("avatar"),
    avatar_description: actor.avatarDescription,
    header: picture("header"),
    header_static: picture("header"),
    header_description: actor.headerDescription,
    locked: actor.isLocked,
    bot: actor.isBot,
    hide_collections: actor.hidesFollows,
    discoverable: actor.isDiscoverable,
    indexable: actor.isIndexable,
    show_media: true,
    show_media_replies: true,
    show_featured: true,
    attribution_domains: actor.attributionDomains,
    featured_tags: actor.featuredTags.map((tag) => showFeaturedTag(ask, actor, tag)),
  };
}

/**
 * Takes the picture's name and returns the route's handler. The "missing" prefix must stay, or
 * showProfile would give an address in place of null.
 */
const removePicture = (name: "avatar" | "header") => (ask: Ask) => {
  const actor = requireViewer(ask);
  actor[name] = `missing-${name}.png`;
  return showOwnAccount(ask.world, ask.server, actor);
};

export const profileRoutes: ApiRoutes = {
  "GET /api/v1/profile": (ask) => showProfile(ask, requireViewer(ask)),
  "PATCH /api/v1/profile": async (ask) => showProfile(ask, await write(ask)),
  "PUT /api/v1/profile": async (ask) => showProfile(ask, await write(ask)),
  "PATCH /api/v1/accounts/update_credentials": async (ask) =>
    showOwnAccount(ask.world, ask.server, await write(ask)),
  "DELETE /api/v1/profile/avatar": removePicture("avatar"),
  "DELETE /api/v1/profile/header": removePicture("header"),
};
