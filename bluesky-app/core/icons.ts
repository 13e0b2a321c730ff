/** Every icon that templates draw inline; menus use the sprite through `app-icon` instead. */
export * from "./icons/actions.ts";
export type { FilledOption } from "./icons/frame.ts";
export * from "./icons/navigation.ts";
export * from "./icons/people.ts";
export * from "./icons/signs.ts";
