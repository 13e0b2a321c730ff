import { html, nothing, type TemplateResult } from "lit-html";
import { getDefaultLabelSetting, getLabelNameAndDescription, isBadgeLabel } from "../../core/dataHelpers.ts";
import { classnames } from "../../core/utils.ts";
import type { LabelDefinition, LabelerView } from "../../core/wire.ts";

/** More than any labeler defines for its readers. */
const MAX_DEFINITIONS = 1000;
/** The network takes whole books, some of which browsers lay out for seconds. */
const MAX_DESCRIPTION_LENGTH = 2000;
/** More than a labeler writes in all. Up to here every row is laid out. */
const MAX_LETTERS = 20_000;
/** What a row with a line of description holds, and each further line. */
const ROW_HEIGHT_PX = 95;
const LINE_HEIGHT_PX = 19;
const LETTERS_PER_LINE = 80;

export type LabelVisibility = "ignore" | "warn" | "hide";

interface LabelSetting {
  label: string;
  visibility: string;
}
export interface LabelerSettingsOptions {
  labelerInfo: Pick<LabelerView, "policies"> | null | undefined;
  isSubscribed: boolean;
  /** Absent while the account's preferences load. */
  labelerSettings: readonly LabelSetting[] | null | undefined;
  onClick?: (label: string, visibility: LabelVisibility) => unknown;
}

function getChoices(definition: LabelDefinition): [value: LabelVisibility, label: string][] {
  const hasNoWarning = definition.blurs === "none" && definition.severity === "none";
  const isInforming = isBadgeLabel(definition) && definition.severity === "inform";
  return [
    ["ignore", "Off"],
    ...(hasNoWarning ? [] : [["warn", isInforming ? "Show badge" : "Warn"] as ["warn", string]]),
    ["hide", "Hide"],
  ];
}

function getTexts(definition: LabelDefinition): { name: string; description: string } {
  const { name, description } = getLabelNameAndDescription(definition, "en");
  return { name, description: description.slice(0, MAX_DESCRIPTION_LENGTH) };
}

/** Letters that no font has cost browsers a search each. */
function areEndless(definitions: readonly LabelDefinition[]): boolean {
  const texts = definitions.map(getTexts).map(({ name, description }) => name + description);
  return texts.join("").length > MAX_LETTERS;
}

/**
 * Lays a row out only near the window; screen readers hear of the others, too, though the browser's tools list them only
 * while one runs. Were all taken for short ones until then, a dozen endless descriptions would be laid out at once.
 */
function layOutLate(description: string): string {
  const furtherLines = Math.floor(description.length / LETTERS_PER_LINE);
  const height = ROW_HEIGHT_PX + furtherLines * LINE_HEIGHT_PX;
  return `content-visibility: auto; contain-intrinsic-height: auto ${height}px`;
}

function rowTemplate(
  definition: LabelDefinition,
  isEndless: boolean,
  { isSubscribed, labelerSettings, onClick }: LabelerSettingsOptions,
): TemplateResult {
  const { identifier } = definition;
  const { name, description } = getTexts(definition);
  const current =
    labelerSettings &&
    (labelerSettings.find(({ label }) => label === identifier)?.visibility ??
      getDefaultLabelSetting(definition));
  const choices = getChoices(definition).map(([value, label]) => {
    const isActive = value === current;
    return html`<button
      type="button"
      class=${classnames("label-setting-choice", { active: isActive })}
      aria-pressed=${String(isActive)}
      ?disabled=${!labelerSettings}
      @click=${() => (isActive ? undefined : onClick?.(identifier, value))}
    >${label}</button>`;
  });
  return html`<div class="label-setting" style=${isEndless ? layOutLate(description) : nothing}>
    <h3 dir="auto">${name}</h3>
    ${description ? html`<p dir="auto">${description}</p>` : nothing}
    ${isSubscribed ? html`<div class="label-setting-choices" role="group" aria-label=${name}>${choices}</div>` : nothing}
  </div>`;
}

/** Every label of a labeler that the user may set, and what the client does with it. */
export function labelerSettingsTemplate(options: LabelerSettingsOptions): TemplateResult {
  const definitions = (options.labelerInfo?.policies?.labelValueDefinitions ?? [])
    .filter(({ identifier }) => !identifier.startsWith("!"))
    .slice(0, MAX_DEFINITIONS);
  if (definitions.length === 0) {
    return html`<div class="labeler-settings">
      <p class="labeler-settings-header">This labeler has no configurable labels.</p>
    </div>`;
  }
  const isEndless = areEndless(definitions);
  return html`<div class="labeler-settings">
    <p class="labeler-settings-header">
      Labels are annotations on users and content. They can be used to hide, warn, and categorize the network.
    </p>
    ${definitions.map((definition) => rowTemplate(definition, isEndless, options))}
  </div>`;
}
