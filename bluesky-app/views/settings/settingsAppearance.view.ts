/*
 * Draws the appearance screen, whose controls write to the shared theme and display preferences as
 * soon as they change; there is no save step. The page effect reads the same signals while it
 * renders, so each accepted change comes back as a redraw with the value now in force. Theme
 * changes go through a wrapper that turns a failure to store into a toast, while the trending
 * switch sets its signal directly.
 */
import { html, render } from "lit-html";
import { live } from "lit-html/directives/live.js";
import "../../ui/controls/toggle-switch.ts";
import { displayPreferences } from "../../core/page/displayPreferences.ts";
import {
  type ColorScheme,
  getDefaultHighlightColor,
  getDefaultLikeColor,
  theme,
} from "../../core/page/theme.ts";
import { showToast } from "../../core/page/toasts.ts";
import { bindPageTitle, pageEffect } from "../../core/router.ts";
import { headerTemplate } from "../../ui/controls/header.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { settingsRowTemplate } from "./settingsRow.ts";

/**
 * The order here is the order of the options. The change handler also looks the chosen value up in
 * this list, so a value missing from it changes nothing, and the theme gets a ColorScheme without
 * a cast.
 */
const COLOR_SCHEMES: readonly { value: ColorScheme; label: string }[] = [
  { value: "system", label: "System" },
  { value: "light", label: "Light" },
  { value: "dark", label: "Dark" },
];

/** Full storage can't keep the choice, which holds on this page all the same. */
function choose(update: () => void): void {
  // The update has to run synchronously: a promise that rejects later would get past this catch.
  try {
    update();
  } catch (error) {
    console.warn("The choice can't be stored", error);
    showToast("There's no room left on this device to remember this. It lasts until you reload the page.", {
      style: "warning",
    });
  }
}

/** "change" comes once the picker is done; every colour on the way there would come with "input". */
function colorControlTemplate(
  name: string,
  color: string,
  defaultColor: string,
  update: (color: string) => void,
) {
  // live() compares with what the input shows now, not with what was rendered last, so a colour
  // picked by hand gives way to the stored one on the next render. Reset is disabled on an exact
  // string match: "#FF0000" against a default of "#ff0000" would count as changed.
  return html`<input
      type="color"
      aria-label=${name}
      .value=${live(color)}
      @change=${(event: Event) => {
        if (event.target instanceof HTMLInputElement) update(event.target.value);
      }}
    />
    <button
      type="button"
      class="rounded-button small-button"
      aria-label=${`Reset ${name.toLowerCase()}`}
      ?disabled=${color === defaultColor}
      @click=${() => update(defaultColor)}
    >Reset</button>`;
}

export async function settingsAppearanceView({ root, context }: ScreenCall): Promise<void> {
  await context.auth.requireAuth();
  bindPageTitle(root, () => "Appearance");
  pageEffect(root, () => {
    // Signals read in this effect, here and further down in the template, are what make it run
    // again. A read moved out of the effect would leave its control showing an old value.
    const scheme = theme.$colorScheme.get();
    // The preference holds the opposite of what the switch shows: hidden = true gives an unchecked
    // switch, and checking it writes false.
    const isTrendingShown = !displayPreferences.$trendingHidden.get();
    render(
      html`<div id="settings-appearance-view">
        ${headerTemplate({ title: "Appearance", backButtonFallbackRoute: "/settings" })}
        <main class="settings-rows">
          ${settingsRowTemplate(
            "Color scheme",
            "Choose between light and dark mode.",
            html`<select
              class="text-field"
              aria-label="Color scheme"
              .value=${live(scheme)}
              @change=${(event: Event) => {
                const chosen = COLOR_SCHEMES.find(
                  ({ value }) => event.target instanceof HTMLSelectElement && value === event.target.value,
                );
                if (chosen) choose(() => theme.updateColorScheme(chosen.value));
              }}
            >
              ${COLOR_SCHEMES.map(
                ({ value, label }) =>
                  html`<option value=${value} ?selected=${value === scheme}>${label}</option>`,
              )}
            </select>`,
          )}
          ${settingsRowTemplate(
            "Highlight color",
            "Choose the highlight color for buttons and links.",
            colorControlTemplate(
              "Highlight color",
              theme.$highlightColor.get(),
              getDefaultHighlightColor(),
              (color) => choose(() => theme.updateHighlightColor(color)),
            ),
          )}
          ${settingsRowTemplate(
            "Like color",
            "Choose the color for liked posts.",
            colorControlTemplate("Like color", theme.$likeColor.get(), getDefaultLikeColor(), (color) =>
              choose(() => theme.updateLikeColor(color)),
            ),
          )}
          ${settingsRowTemplate(
            "Show trending topics",
            "Show trending topics in the sidebar.",
            html`<toggle-switch
              label="Show trending topics"
              ?checked=${isTrendingShown}
              @change=${(event: CustomEvent<{ checked: boolean }>) =>
                displayPreferences.$trendingHidden.set(!event.detail.checked)}
            ></toggle-switch>`,
          )}
        </main>
      </div>`,
      root,
    );
  });
}
