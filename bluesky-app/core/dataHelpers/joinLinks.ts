import { IN_APP_LINK_DOMAINS } from "../config.ts";
import type { ChatMessage, JoinLinkPreview, MessageView, Post, PostView } from "../wire.ts";

const INVITE_PATH = /^\/chat\/([A-Za-z0-9]{7,10})$/;

function getOwnPath(address: string): string | null {
  // Path text is never resolved: "//other.example/chat/abcdefg" would leave this site.
  if (address.startsWith("/")) return address.split(/[?#]/, 1)[0] ?? null;
  if (!URL.canParse(address)) return null;
  const { hostname, pathname } = new URL(address);
  return hostname === globalThis.location?.hostname || IN_APP_LINK_DOMAINS.includes(hostname)
    ? pathname
    : null;
}

/** The invite code of a link to a group chat. */
export function getInviteCodeFromUrl(address: string | null | undefined): string | null {
  // Posts and messages of others may hold anything here.
  const path = typeof address === "string" ? getOwnPath(address) : null;
  return (path && INVITE_PATH.exec(path)?.[1]) || null;
}

type JoinLinkEmbed = Extract<MessageView["embed"], { $type: "chat.bsky.embed.joinLink#view" }>;
export type LinkingEmbed = NonNullable<PostView["embed"] | MessageView["embed"]>;

export function getJoinLinkCodeFromEmbed(embed: LinkingEmbed | null | undefined): string | null {
  if (embed?.$type === "chat.bsky.embed.joinLink#view") return embed.joinLinkPreview?.code ?? null;
  if (embed?.$type === "app.bsky.embed.external#view") return getInviteCodeFromUrl(embed.external?.uri);
  return null;
}

function getCodes(holders: readonly (Post | ChatMessage)[]): string[] {
  return holders
    .map((holder) => ("embed" in holder ? getJoinLinkCodeFromEmbed(holder.embed) : null))
    .filter((code) => code !== null);
}

export function getJoinLinkCodesFromPosts(posts: readonly Post[]): string[] {
  return getCodes(posts);
}

export function getJoinLinkCodesFromMessages(messages: readonly ChatMessage[]): string[] {
  return getCodes(messages);
}

/** The embed with its preview; null when the embed is to stay as it is. */
export function attachJoinLinkPreviewToEmbed(
  embed: LinkingEmbed,
  preview: JoinLinkPreview,
): JoinLinkEmbed | null {
  const joinLinkPreview = preview as JoinLinkEmbed["joinLinkPreview"];
  if (embed.$type === "chat.bsky.embed.joinLink#view") {
    return embed.joinLinkPreview === preview ? null : { ...embed, joinLinkPreview };
  }
  if (embed.$type === "app.bsky.embed.external#view") {
    return { $type: "chat.bsky.embed.joinLink#view", joinLinkPreview };
  }
  return null;
}

type AvailableJoinLinkPreview = Extract<JoinLinkPreview, { convoId: string }>;

export function isAvailableJoinLinkPreview(
  preview: JoinLinkPreview | null | undefined,
): preview is AvailableJoinLinkPreview {
  return preview?.$type === "chat.bsky.group.defs#joinLinkPreviewView";
}
