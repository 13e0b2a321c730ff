/** What the fields of the composer ask of it. */
export type Trigger =
  SheetTrigger | { name: "auto-detect-language"; languages: string[] } | { name: "pasted-link"; url: string };

/** Opens a sheet to choose from more than a menu shows. */
export interface SheetTrigger {
  name: "custom-emojis" | "mention";
  defaultSearchTerm?: string;
}
