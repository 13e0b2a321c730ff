import type { Label, LabelDecision, LabelDefinition, LabelerView } from "../wire.ts";
import type { PostLike } from "./posts.ts";

const GRAPHIC_DESCRIPTION = "Explicit or potentially disturbing media.";

function builtIn(
  identifier: string,
  defaultSetting: "ignore" | "warn" | "hide",
  name: string,
  description: string,
  rest: Pick<LabelDefinition, "configurable" | "blurs" | "severity" | "adultOnly">,
): LabelDefinition {
  return { identifier, defaultSetting, locales: [{ lang: "en", name, description }], ...rest };
}

const FROM_MODERATORS = { configurable: false, blurs: "content", severity: "alert" } as const;
const MEDIA = { configurable: true, blurs: "media", severity: "none" } as const;
const ADULT_MEDIA = { ...MEDIA, adultOnly: true } as const;

/** The labels that need no labeler: they mean the same whoever applies them. */
export const GLOBAL_LABELS: readonly LabelDefinition[] = [
  builtIn(
    "!hide",
    "hide",
    "Content Hidden",
    "This content has been hidden by the moderators.",
    FROM_MODERATORS,
  ),
  builtIn(
    "!warn",
    "warn",
    "Content Warning",
    "This content has received a general warning from moderators.",
    FROM_MODERATORS,
  ),
  builtIn("porn", "hide", "Adult Content", "Explicit sexual images.", ADULT_MEDIA),
  builtIn("sexual", "warn", "Sexually Suggestive", "Does not include nudity.", ADULT_MEDIA),
  builtIn("nudity", "ignore", "Non-sexual Nudity", "E.g. artistic nudes.", MEDIA),
  builtIn("graphic-media", "warn", "Graphic Media", GRAPHIC_DESCRIPTION, MEDIA),
  // An older name of "graphic-media" that posts still carry.
  builtIn("gore", "warn", "Graphic Media", GRAPHIC_DESCRIPTION, MEDIA),
];

export function getGlobalLabelDefinition(labelValue: string): LabelDefinition | null {
  return GLOBAL_LABELS.find((definition) => definition.identifier === labelValue) ?? null;
}

export function isGlobalLabel(labelValue: string): boolean {
  return getGlobalLabelDefinition(labelValue) !== null;
}

export function getLabelerForLabel(
  label: Pick<Label, "src">,
  labelers: readonly LabelerView[],
): LabelerView | null {
  return labelers.find((labeler) => labeler.creator.did === label.src) ?? null;
}

/** Some labelers define thousands of labels, and a post can carry as many. */
const definitionsByLabeler = new WeakMap<LabelerView, Map<string, LabelDefinition>>();

function readDefinitions(labeler: LabelerView): Map<string, LabelDefinition> {
  const definitions = new Map<string, LabelDefinition>();
  for (const definition of labeler.policies?.labelValueDefinitions ?? []) {
    if (!definitions.has(definition.identifier)) definitions.set(definition.identifier, definition);
  }
  definitionsByLabeler.set(labeler, definitions);
  return definitions;
}

export function getDefinitionForLabel(
  label: Pick<Label, "val">,
  labeler: LabelerView,
): LabelDefinition | undefined {
  return (definitionsByLabeler.get(labeler) ?? readDefinitions(labeler)).get(label.val);
}

export function getLabelNameAndDescription(
  definition: Pick<LabelDefinition, "identifier" | "locales">,
  preferredLang = "en",
): { name: string; description: string } {
  const locales = definition.locales ?? [];
  const locale = locales.find(({ lang }) => lang === preferredLang) ?? locales[0];
  return { name: locale?.name || definition.identifier, description: locale?.description ?? "" };
}

/** A badge stands beside the post or profile and covers nothing. */
export function isBadgeLabel(definition: Pick<LabelDefinition, "blurs">): boolean {
  return definition.blurs !== "media" && definition.blurs !== "content";
}

export function getDefaultLabelSetting(
  definition: Pick<LabelDefinition, "defaultSetting">,
): "ignore" | "warn" | "hide" {
  const { defaultSetting } = definition;
  return defaultSetting === "ignore" || defaultSetting === "hide" ? defaultSetting : "warn";
}

/**
 * The label that the reader has set to "Hide" although it covers nothing of the post by itself, or its media only. The
 * built-in labels for media never do more than that.
 */
export function getHidingLabel({
  badgeLabels = [],
  mediaLabel,
}: {
  badgeLabels?: LabelDecision[];
  mediaLabel?: LabelDecision | null;
}): LabelDecision | null {
  const badge = badgeLabels.find(({ visibility }) => visibility === "hide");
  if (badge) return badge;
  return mediaLabel?.visibility === "hide" && mediaLabel.labeler ? mediaLabel : null;
}

interface Labeled {
  labels?: Label[];
}

/** The labels of the post's author, then the post's own. */
export function getPostLabels(post: PostLike): Label[] {
  const { author, labels }: Labeled & { author?: Labeled } = post as Labeled & { author?: Labeled };
  return [...(author?.labels ?? []), ...(labels ?? [])];
}

function hasLabel(subject: Labeled, value: string): boolean {
  return subject.labels?.some((label) => label.val === value) ?? false;
}

/** The account asks not to be shown to signed-out readers. */
export function doHideAuthorOnUnauthenticated(author: Labeled): boolean {
  return hasLabel(author, "!no-unauthenticated");
}

export function isAutomatedAccount(profile: Labeled): boolean {
  return hasLabel(profile, "bot");
}

export function isLabelerProfile(profile: { associated?: { labeler?: boolean } }): boolean {
  return Boolean(profile.associated?.labeler);
}
