/** Small pure functions over the network's objects, so that everything reads a post, a thread or a profile alike. */

export * from "./dataHelpers/convos.ts";
export * from "./dataHelpers/convoTexts.ts";
export * from "./dataHelpers/drafts.ts";
export * from "./dataHelpers/feeds.ts";
export * from "./dataHelpers/images.ts";
export * from "./dataHelpers/joinLinks.ts";
export * from "./dataHelpers/labels.ts";
export * from "./dataHelpers/notifications.ts";
export * from "./dataHelpers/posts.ts";
export * from "./dataHelpers/profiles.ts";
export * from "./dataHelpers/quotes.ts";
export * from "./dataHelpers/reactions.ts";
export * from "./dataHelpers/threadgate.ts";
export * from "./dataHelpers/threads.ts";
export * from "./dataHelpers/updateNested.ts";
export * from "./dataHelpers/uris.ts";
export * from "./dataHelpers/videoLinks.ts";
