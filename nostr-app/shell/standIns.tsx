import type { ReactNode } from "react";

/**
 * The places of providers and widgets that this client doesn't have. Whoever builds one imports it where its stand-in is
 * imported now, and deletes the line here.
 */

const Provider = ({ children }: { children: ReactNode }) => children;
const Widget = () => null;

// Of the whole client (AppRoot.tsx)
export const DraftBoxProvider = Provider;
export const EmojiPackProvider = Provider;
export const KeySyncRequestDialog = Widget;
export const EmojiDetailDialog = (_: { emoji: { shortcode: string; url: string } }) => null;

// Inside the page manager (navigation/PageManager.tsx)
export const DraftsPanel = Widget;
export const DraftEditorHost = Widget;

// In sidebar, bottom bar and account panel
export const PostEditor = (_: { open: boolean; setOpen: (isOpen: boolean) => void }) => null;
