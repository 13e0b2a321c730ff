/*
 * Draws the settings screen: the switcher for this device's other accounts, links to the single
 * settings pages, sign-out and a footer. settingsView first settles who is signed in, then leaves
 * the account list to AccountBlock and follows its signal with two effects, one that draws and one
 * that fetches profiles. The list is asked for when the page shows and when the active navigation
 * item is pressed, and nothing is drawn until it is there. Signing out ends in a reload of the
 * page rather than in a redraw.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { readEnv } from "../../core/env.ts";
import {
  chevronRightIconTemplate,
  codeIconTemplate,
  eyeIconTemplate,
  eyeSlashIconTemplate,
  mutedWordIconTemplate,
  notificationsIconTemplate,
  restrictedIconTemplate,
} from "../../core/icons.ts";
import { onStay, reloadPage } from "../../core/pageLife/leavePage.ts";
import { bindPageTitle, bindToPage, onPageShow, pageEffect, whileActive } from "../../core/router.ts";
import { untrack } from "../../core/signals.ts";
import { forgetUnsentOf, isPageHeld } from "../../core/utils.ts";
import { settings } from "../../settings.ts";
import { headerTemplate } from "../../ui/controls/header.ts";
import { confirmModal } from "../../ui/modals/confirmModal.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { AccountBlock } from "./accountBlock.ts";

/**
 * The key is also the end of the address: "muted-words" leads to /settings/muted-words, so a
 * changed key needs a matching route.
 */
const menuItems: readonly { key: string; label: string; icon: () => TemplateResult }[] = [
  { key: "notifications", label: "Notifications", icon: notificationsIconTemplate },
  { key: "muted-words", label: "Muted words", icon: mutedWordIconTemplate },
  { key: "muted-accounts", label: "Muted accounts", icon: eyeSlashIconTemplate },
  { key: "blocked-accounts", label: "Blocked accounts", icon: restrictedIconTemplate },
  { key: "appearance", label: "Appearance", icon: eyeIconTemplate },
  { key: "advanced", label: "Advanced", icon: codeIconTemplate },
];

function menuTemplate(): TemplateResult {
  return html`<nav aria-label="Settings">
    ${menuItems.map(
      ({ key, label, icon }) =>
        html`<a class="settings-item" href=${`/settings/${key}`}
          >${icon()}<span class="settings-item-label">${label}</span>${chevronRightIconTemplate()}</a
        >`,
    )}
  </nav>`;
}

function footerTemplate(): TemplateResult {
  const { version, gitCommit } = readEnv();
  return html`<footer class="settings-footer">
    <p>Bluesky in Orvanta Browser — built on Tavrel v${version} (${gitCommit})</p>
    <p>
      <a href="/tos.html" data-external="true">Terms</a> ·
      <a href="/privacy.html" data-external="true">Privacy Policy</a> ·
      <a href=${settings.sourceRepositoryUrl} target="_blank" rel="noopener">GitHub</a>
    </p>
  </footer>`;
}

/** The way to all settings, and to the other accounts of this device. */
export async function settingsView({ root, layout, context }: ScreenCall): Promise<void> {
  const { auth, pushNotificationService: push } = context;
  const { did } = await auth.requireAuth();
  const accounts = new AccountBlock(context, did);

  async function signOut(): Promise<void> {
    // Asked at the press and not while drawing, as unsent text can turn up or go away in between.
    const question = isPageHeld()
      ? "What you have written and not sent yet will be lost."
      : "Are you sure you want to sign out?";
    const isSure = await confirmModal(question, {
      title: "Sign out?",
      confirmButtonText: "Sign out",
      confirmButtonStyle: "danger",
    });
    if (!isSure) return;
    try {
      // Push is turned off before the logout, while the account is still signed in.
      if (untrack(() => push?.isEnabled)) await push?.disable();
    } catch (error) {
      // Whoever wants to sign out must not stay signed in for that.
      console.error("Failed to disable push notifications", error);
    }
    // Stands outside the try, so a logout that fails stops here: unsent text is kept and the page
    // isn't reloaded.
    await auth.logout();
    await forgetUnsentOf(did);
    // "Back" on the sign-in screen must not lead to pages that ask for a sign-in again.
    window.history.replaceState({ ...window.history.state, previousRoute: undefined }, "");
    await reloadPage();
  }

  bindPageTitle(root, () => "Settings");
  pageEffect(root, () => {
    // Without a list there is nothing to draw yet, while an empty one is truthy and does draw.
    // Reading the signal before returning is what runs this effect again once the list arrives.
    if (!accounts.$otherAccounts.get()) return;
    render(
      html`<div id="settings-view">
        ${headerTemplate({ title: "Settings", backButtonFallbackRoute: "/" })}
        <main>
          ${auth.supportsMultipleAccounts() ? accounts.accountsSwitcherTemplate() : nothing} ${menuTemplate()}
          <button type="button" class="settings-item settings-sign-out" @click=${signOut}>Sign out</button>
          ${footerTemplate()}
        </main>
      </div>`,
      root,
    );
  });
  // Kept apart from the drawing, so a redraw for some other signal doesn't by itself fetch the
  // profiles again.
  pageEffect(root, () => {
    const others = accounts.$otherAccounts.get();
    if (others) void accounts.loadProfiles(others);
  });
  // A restored page keeps the list that it had; any other action loads it anew.
  onPageShow(root, ({ action }) => {
    if (action !== "restore") void accounts.loadOtherAccounts();
  });
  bindToPage(root, layout, "active-nav-click", () => void accounts.loadOtherAccounts());
  // A switch or sign-in that has begun blocks further presses for as long as its action is
  // pending. When the page stays after all, or the browser brings it back as it was, this frees
  // the switcher again.
  whileActive(root, () => onStay(() => accounts.$pendingAccountSwitcherAction.set(null)));
}
