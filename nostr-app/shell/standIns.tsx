import type { ReactNode } from "react";

/**
 * The places of providers and widgets that this client doesn't have. Whoever builds one imports it where its stand-in is
 * imported now, and deletes the line here.
 */

const Provider = ({ children }: { children: ReactNode }) => children;

// Of the whole client (AppRoot.tsx)
export const EmojiPackProvider = Provider;
export const EmojiDetailDialog = (_: { emoji: { shortcode: string; url: string } }) => null;
