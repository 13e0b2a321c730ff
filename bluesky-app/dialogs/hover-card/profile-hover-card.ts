/*
 * Draws a short profile of one account inside a floating card and redraws it through an effect.
 * The did is a signal, and the profile, the follow state and the current user come from the data
 * layer's derived signals, so a change in what the last draw read renders again. Opening, moving
 * and closing go straight to the inner card, which is made at the first connection; before that
 * these calls do nothing. The data layer is a plain field, so setting it on a connected element
 * shows only at the next draw, such as after a new did.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import {
  doHideAuthorOnUnauthenticated,
  getDisplayName,
  hasValidHandle,
  isLabelerProfile,
} from "../../core/dataHelpers.ts";
import { linkToProfile } from "../../core/navigation.ts";
import { effect, Signal } from "../../core/signals.ts";
import type { Profile } from "../../core/wire.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import type { ProfileActions } from "../../ui/drawing/collaborators.ts";
import { Component } from "../../ui/drawing/component.ts";
import { Connection } from "../../ui/drawing/connection.ts";
import { avatarTemplate } from "../../ui/people/avatar.ts";
import { followButtonTemplate, followsYouTemplate } from "../../ui/people/followButton.ts";
import { knownFollowersSummaryTemplate } from "../../ui/people/knownFollowers.ts";
import { profileStatsTemplate } from "../../ui/people/profileStats.ts";
import { automatedAccountBadgeTemplate, verificationBadgeTemplate } from "../../ui/posts/badges.ts";
import "../../ui/text/detected-rich-text.ts";
import { type AnchorRect, FloatingCard } from "./floating-card.ts";

interface CardOptions {
  profile: Profile;
  /** Basic profiles carry no counts. */
  isDetailed: boolean;
  /** Null for a visitor; known before the own profile has come. */
  currentUserDid: string | null;
  isFollowPending: boolean;
  onClickFollow: (profile: Profile, doFollow: boolean) => unknown;
}

function followSlotTemplate(options: CardOptions, isBlocked: boolean): TemplateResult | typeof nothing {
  const { profile, currentUserDid, isFollowPending, onClickFollow } = options;
  if (!currentUserDid || currentUserDid === profile.did || isLabelerProfile(profile)) return nothing;
  // With a block in either direction the slot links to the profile instead of offering to follow.
  if (isBlocked) {
    return html`<a class="rounded-button small-button" href=${linkToProfile(profile)}>View profile</a>`;
  }
  const button = followButtonTemplate({
    profile,
    isPending: isFollowPending,
    onClick: (event, doFollow) => {
      // Click and mouseup bubble as separate events, so each is stopped on its own: the click
      // here, the release at the span around the button.
      event.stopPropagation();
      onClickFollow(profile, doFollow);
    },
  });
  // A release anywhere else in the card closes it.
  return html`<span @mouseup=${(event: Event) => event.stopPropagation()}>${button}</span>`;
}

function cardTemplate(options: CardOptions): TemplateResult {
  const { profile, isDetailed, currentUserDid } = options;
  const { viewer } = profile;
  // One of the three marks is enough. A blocked card keeps its name and picture, but loses the
  // follow button and everything below the handle.
  const isBlocked = Boolean(viewer?.blocking || viewer?.blockedBy || viewer?.blockingByList);
  // The account's wish counts only while there is no current user's did; a signed-in user sees the
  // whole card.
  const isForMembers = !currentUserDid && doHideAuthorOnUnauthenticated(profile);
  // Checking the type rather than the truth of a count lets 0 through: 0 followers and 12 follows
  // are shown, while a profile that lacks one of the two numbers gets no stats.
  const hasCounts =
    isDetailed && typeof profile.followersCount === "number" && typeof profile.followsCount === "number";
  // Trimmed first, so that a description of nothing but blanks counts as none and leaves no empty
  // element behind.
  const description = profile.description?.trim();
  const about = html`${hasCounts ? profileStatsTemplate({ profile, showPosts: false }) : nothing}
  ${
    description
      ? html`<detected-rich-text class="profile-description" text=${description} truncate-urls></detected-rich-text>`
      : nothing
  }
  ${currentUserDid === profile.did ? nothing : knownFollowersSummaryTemplate({ profile })}`;
  return html`<div class="hover-card-header">
      ${avatarTemplate({ author: profile })} ${followSlotTemplate(options, isBlocked)}
    </div>
    <a class="hover-card-identity" href=${linkToProfile(profile)}>
      <span class="hover-card-name"
        ><span dir="auto">${getDisplayName(profile)}</span>${verificationBadgeTemplate({ profile })}${automatedAccountBadgeTemplate({ profile })}</span
      >
      <span class="profile-handle"
        >${followsYouTemplate({ profile })}
        ${hasValidHandle(profile) ? html`<span>@${profile.handle}</span>` : nothing}</span
      >
    </a>
    ${isBlocked || isForMembers ? nothing : about}`;
}

/** A short profile beside the name or picture that the pointer rests on; its owner decides when it shows. */
export class ProfileHoverCard extends Component {
  dataLayer: DataLayer | null = null;
  interactionHandlers: { readonly profileInteractionHandler: ProfileActions } | null = null;
  readonly #$did = new Signal.State<string | null>(null);
  #card: FloatingCard | null = null;
  #connection = new Connection();

  get did(): string | null {
    return this.#$did.get();
  }
  /**
   * Undefined becomes null, for which the template draws nothing.
   */
  set did(did: string | null | undefined) {
    this.#$did.set(did ?? null);
  }

  get isOpen(): boolean {
    return this.#card?.isOpen ?? false;
  }

  /**
   * The callback can run when the element has already been taken out again, and then no effect is
   * started. On a repeated connection the old effect ends before the new one begins, so that two
   * never render into the same card.
   */
  connectedCallback(): void {
    if (!this.isConnected) return;
    this.#connection.end();
    // The inner card outlives a disconnection. Coming back to the document finds it here, and
    // rendering goes on in the same container instead of building a second one.
    const card = this.#card ?? new FloatingCard();
    if (!this.#card) this.replaceChildren(card);
    this.#card = card;
    this.#connection.add(effect(() => render(this.#template(), card)));
  }

  disconnectedCallback(): void {
    this.#connection.end();
  }

  open(anchorRect: AnchorRect): void {
    this.#card?.open(anchorRect);
  }

  reposition(anchorRect: AnchorRect): void {
    this.#card?.reposition(anchorRect);
  }

  close(): void {
    this.#card?.close();
  }

  #template(): unknown {
    const { dataLayer } = this;
    const did = this.#$did.get();
    // The did was read before this return, so an effect that drew nothing still runs again once a
    // did is set.
    if (!did || !dataLayer) return nothing;
    const { derived, requests } = dataLayer;
    requests.statusStore.follow(`loadDetailedProfile-${did}`);
    const detailed = derived.$hydratedDetailedProfiles.get(did);
    // The basic profile fills in until the detailed one is there. With neither, the spinner is
    // shown, and the arrival of either replaces it.
    const profile = detailed ?? derived.$hydratedProfiles.get(did);
    const content = profile
      ? cardTemplate({
          profile,
          isDetailed: detailed !== null,
          currentUserDid: derived.$currentUserDid.get(),
          isFollowPending: derived.$isFollowPending.get(did),
          // The handlers are looked up at the click and not at the draw, so they may be set later;
          // without them a click does nothing.
          onClickFollow: (account, doFollow) =>
            this.interactionHandlers?.profileInteractionHandler.handleFollow(account, doFollow),
        })
      : html`<div class="hover-card-loading"><div class="spinner" role="status" aria-label="Loading"></div></div>`;
    // Another account's card appears anew instead of turning into this one.
    return keyed(did, html`<div class="hover-card">${content}</div>`);
  }
}
ProfileHoverCard.register();
