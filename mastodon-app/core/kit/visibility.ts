import { msg } from "../i18n/t.ts";
import type { IconName } from "./icons/ICONS.ts";

/** Who sees a post. Some servers know "local" beside the others. */
export type Visibility = "public" | "unlisted" | "private" | "direct" | "local";

export const VISIBILITY_ICONS: Record<Visibility, IconName> = {
  public: "earth",
  unlisted: "moon",
  private: "lock",
  direct: "message",
  local: "building",
};

export const VISIBILITY_LABELS = {
  public: msg("Public"),
  unlisted: msg("Quiet public"),
  private: msg("Followers"),
  direct: msg("Private mention"),
  local: msg("Local"),
};
