import type { mastodon } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import { emojifyText } from "../../core/content/emojifyText.ts";
import { escapeHTML } from "../../core/content/escapeHTML.ts";
import { t } from "../../core/i18n/t.ts";
import { shortenNumber } from "../../core/kit/numbers.ts";
import { getDomain } from "../../core/util/domain.ts";
import { toComparable } from "../../core/util/typedText.ts";
import { getCustomEmojis } from "../emoji/customEmojis.ts";

const LIMIT = 5;

type Child = Node | string | undefined;

function create(tag: string, attributes: Record<string, string>, ...children: Child[]): HTMLElement {
  const element = document.createElement(tag);
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value);
  element.append(...children.filter((child) => child !== undefined));
  return element;
}

const createOption = (value: string, ...children: Child[]) =>
  create("li", { role: "option", "data-value": value }, ...children);

const createMore = () => create("li", { role: "option", "data-more": "" }, t("More…"));

const createPicture = (src: string, attributes: Record<string, string> = {}) =>
  create("img", { src, width: "16", height: "16", loading: "lazy", alt: "", ...attributes });

function createEmojiOption({ shortcode, staticUrl, url }: mastodon.v1.CustomEmoji): HTMLElement {
  return createOption(`:${shortcode}:`, createPicture(staticUrl || url), " ", shortcode);
}

function createAccountOption(account: mastodon.v1.Account): HTMLElement {
  const { acct, username, displayName, emojis, avatarStatic, url, roles } = account;
  const name = create("b", {});
  name.innerHTML = emojifyText(escapeHTML(displayName || username), emojis);
  const host = getDomain(url);
  const tags = (roles ?? []).map((role) =>
    create("span", { class: "tag" }, role.name, host ? create("small", {}, ` ${host}`) : undefined),
  );
  return createOption(
    `@${acct}`,
    createPicture(avatarStatic, { class: "avatar" }),
    create("span", {}, name, " ", ...tags, create("br", {}), create("small", { dir: "auto" }, `@${acct}`)),
  );
}

function createTagOption(sign: string, { name, history }: mastodon.v1.Tag): HTMLElement {
  const uses = history?.reduce((sum, day) => sum + Number(day.uses), 0);
  const count = uses ? create("small", {}, ` ${shortenNumber(uses)}`) : undefined;
  return createOption(`${sign}${name}`, create("span", {}, `#${name}`), count);
}

/**
 * Servers order by how well the user knows somebody. Who is typed in full is meant, and not somebody whose name goes on. But a
 * friend can have the same name on another server.
 */
function putWholeFirst<Found>(
  found: readonly Found[],
  text: string,
  getName: (one: Found) => string,
): Found[] {
  const typed = toComparable(text);
  const isWhole = (one: Found) => toComparable(getName(one)) === typed;
  const [first] = found;
  if (first && toComparable(getName(first)).startsWith(`${typed}@`)) return [...found];
  return [...found.filter(isWhole), ...found.filter((one) => !isWhole(one))];
}

/** What a word that begins with a sign may become, with a way to more where a sheet can show it. */
export async function listSuggestions(key: string, text: string, hasSheets: boolean): Promise<HTMLElement[]> {
  // The kit takes only a blank for the end of a word, not the end of a line.
  if (!text || /\s/.test(text)) return [];
  const { masto, instance } = clientApi();
  const more = hasSheets ? [createMore()] : [];
  if (key === ":") {
    // ":D" and ":-P" are faces of their own.
    if (!/^\w[\w+-]+$/.test(text)) return [];
    const found = (await getCustomEmojis(instance)).search.search(text, { limit: LIMIT });
    return found.length > 0 ? [...found.map(({ item }) => createEmojiOption(item)), ...more] : [];
  }
  if (key === "@" || key === "＠") {
    const accounts = await masto.v1.accounts.search.list({ q: text, limit: LIMIT, resolve: false });
    return [...putWholeFirst(accounts, text, ({ acct }) => acct).map(createAccountOption), ...more];
  }
  if (key === "#" || key === "＃") {
    const { hashtags } = await masto.v2.search.list({ q: text, type: "hashtags", limit: LIMIT });
    return putWholeFirst(hashtags, text, ({ name }) => name).map((tag) => createTagOption(key, tag));
  }
  return [];
}
