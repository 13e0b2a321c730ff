/*
 * Draws the muted words screen: a form to add words above a list of those stored. Both get the
 * same changes object, made once per visit, and the words come from the preferences signal, so a
 * stored change reaches the list as a redraw.
 */
import { html, render } from "lit-html";
import { bindPageTitle, pageEffect } from "../../core/router.ts";
import { headerTemplate } from "../../ui/controls/header.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { awaitPreferences } from "../shared/awaitPreferences.ts";
import { MutedWordChanges } from "./mutedWords/changes.ts";
import { mutedWordFormTemplate } from "./mutedWords/form.ts";
import { mutedWordListTemplate } from "./mutedWords/list.ts";

/** Words, phrases and tags whose posts the user doesn't want to see. */
export async function settingsMutedWordsView({ root, context }: ScreenCall): Promise<void> {
  const { auth, dataLayer } = context;
  await auth.requireAuth();
  const changes = new MutedWordChanges(dataLayer);
  const waitingTemplate = awaitPreferences(dataLayer, "Error loading muted words");

  bindPageTitle(root, () => "Muted words");
  pageEffect(root, () => {
    // Preferences that aren't loaded give an empty array too, so the list also gets the waiting
    // template and needn't claim that nothing is muted. toReversed() puts the last stored word
    // first and works on a copy, leaving the order in the preferences as it is.
    const words = dataLayer.derived.$preferences.get()?.getMutedWords() ?? [];
    render(
      html`<div id="settings-muted-words-view">
        ${headerTemplate({ title: "Muted words", backButtonFallbackRoute: "/settings" })}
        <main>
          ${mutedWordFormTemplate(changes)}
          ${mutedWordListTemplate(words.toReversed(), changes, waitingTemplate())}
        </main>
      </div>`,
      root,
    );
  });
}
