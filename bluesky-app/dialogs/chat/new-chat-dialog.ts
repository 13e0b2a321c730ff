/*
 * Draws the dialog that begins a chat and carries out its three steps: "chat" picks one person,
 * "members" gathers several, "name" names the group and creates it. The step lives in a signal of
 * the store, while the members and the name are private fields, so whatever changes those has to
 * call draw itself. Each change to the group also passes through #keepGroup, which lets a later
 * page take it up in open; closing the dialog forgets it. Both ways of beginning a chat end in
 * #openOnceBegun, which goes to the new conversation only if the user is still on the same page.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { repeat } from "lit-html/directives/repeat.js";
import { getDisplayName } from "../../core/dataHelpers.ts";
import {
  arrowLeftIconTemplate,
  checkIconTemplate,
  chevronRightIconTemplate,
  closeIconTemplate,
  usersIconTemplate,
} from "../../core/icons.ts";
import { linkToConvo } from "../../core/navigation.ts";
import { showToast } from "../../core/page/toasts.ts";
import { Signal, untrack } from "../../core/signals.ts";
import { classnames, graphemeCount, isComposingKey, keepUnsent, readUnsent } from "../../core/utils.ts";
import type { ConvoView, Profile } from "../../core/wire.ts";
import { alertModal } from "../../ui/modals/alertModal.ts";
import { offerSignIn } from "../../ui/modals/signInAgain.ts";
import { avatarTemplate } from "../../ui/people/avatar.ts";
import { type ProfileFeedOptions, profileFeedTemplate } from "../../ui/people/profileFeed.ts";
import { PeopleSearchSheet, PeopleSearchStore } from "../people/people-search-sheet.ts";
import { canBeAddedToGroup, canBeMessaged, partitionRows } from "./new-chat-dialog/eligibility.ts";
import { createChatErrorToastMessage, createGroupErrorToastMessage } from "./new-chat-dialog/errorToasts.ts";

/**
 * Counted in graphemes, so an emoji made of several code points takes one place.
 */
const MAX_GROUP_NAME_GRAPHEME_LENGTH = 50;
const SKELETON_COUNT = 6;

type Step = "chat" | "members" | "name";
/** What a page that takes the place of this one needs to go on */
interface KeptGroup {
  members: Profile[];
  name: string;
}
type InputChange = InputEvent & { target: HTMLInputElement };

/** The first two steps share what is searched for. */
class NewChatState extends PeopleSearchStore {
  $step = new Signal.State<Step>("chat");
}

/** Begins a chat: with one person at once, or with several who are gathered and given a name first. */
export class NewChatDialog extends PeopleSearchSheet {
  groupChatsEnabled = true;
  protected readonly store = new NewChatState("new-chat-dialog");
  /** In the order in which they were chosen. */
  readonly #members = new Map<string, Profile>();
  /**
   * Held as typed; it is trimmed only for checking and sending.
   */
  #groupName = "";

  protected override loadAtStart(): void {
    super.loadAtStart();
    // A failure is only logged. The status then stays unknown, which the code below treats as
    // permission to create groups without a member limit.
    this.data.requests
      .loadChatActorStatus()
      .catch((error: unknown) => console.warn("Failed to load chat actor status", error));
  }

  override open(): void {
    // Read ahead of super.open(), so that opening an already open dialog neither takes the group
    // back again nor adds a second listener.
    const isFirst = !this.isMeantOpen;
    if (isFirst) this.#takeBackGroup();
    super.open();
    // Closing on purpose forgets the group. A page that ends without closing never gets here,
    // which is what leaves the group for the next one.
    if (isFirst) this.addEventListener(this.closingEvent, () => keepUnsent("group", null), { once: true });
  }

  /** Phones end hidden pages without a word, and people are tedious to gather a second time. */
  #takeBackGroup(): void {
    // With groups switched off, a kept group is ignored and the dialog starts at "chat".
    const kept = this.groupChatsEnabled ? readUnsent<KeptGroup>("group") : null;
    if (!kept) return;
    for (const member of kept.members) this.#members.set(member.did, member);
    this.#groupName = kept.name;
    // Goes on where the user left off: a group kept as "Tea" opens at the naming step, one without
    // a name at the members.
    this.store.$step.set(kept.name ? "name" : "members");
  }

  #keepGroup(): void {
    const kept: KeptGroup = { members: [...this.#members.values()], name: this.#groupName };
    // Without members there is nothing worth taking up, so null removes what was kept, even if a
    // name has been typed.
    keepUnsent("group", kept.members.length > 0 ? kept : null);
  }

  /**
   * The members alone decide whether there is something to lose; a typed search or a name doesn't
   * count.
   */
  protected override _isDirty(): boolean {
    return this.isMeantOpen && this.#members.size > 0;
  }

  // Drawing

  protected draw(): void {
    // Everything below follows from the step: the title, whether the first button closes or goes
    // back, the field, and the list.
    const step = this.store.$step.get();
    const { dialog } = this;
    dialog.classList.add("bottom-sheet-fullscreen", "new-chat-dialog");
    dialog.setAttribute("aria-labelledby", "new-chat-title");
    const titles = { chat: "Start a new chat", members: "New group chat", name: "Group name" };
    const isFirst = step === "chat";
    render(
      html`<header class="form-dialog-header">
          <button
            type="button"
            class="icon-button"
            aria-label=${isFirst ? "Close" : "Back"}
            @click=${() => (isFirst ? this.close() : this.#goBack())}
          >
            ${isFirst ? closeIconTemplate() : arrowLeftIconTemplate()}
          </button>
          <h2 id="new-chat-title">${titles[step]}</h2>
          <div>${this.#actionTemplate(step)}</div>
        </header>
        ${step === "name" ? this.#nameFieldTemplate() : this.searchFieldTemplate("Search for people")}
        ${step === "members" ? this.#chipsTemplate() : nothing}
        <div class="sheet-search-results sheet-scroll-region">
          ${step === "name" ? this.#chosenTemplate() : this.#peopleTemplate(step)}
        </div>`,
      dialog,
    );
  }

  /**
   * The "chat" step has no action, since picking a person is enough there. "Next" appears with the
   * first chosen member, and "Create" shows at the naming step even while it can't be used yet.
   */
  #actionTemplate(step: Step): unknown {
    if (step === "members" && this.#members.size > 0) {
      return html`<button type="button" class="rounded-button small-button primary-button" @click=${() => this.#goTo("name")}>
        Next
      </button>`;
    }
    if (step !== "name") return nothing;
    // The fixed aria-label keeps the button's name while the spinner stands in place of its text.
    return html`<button
      type="button"
      class="rounded-button small-button primary-button"
      aria-label="Create"
      aria-busy=${String(this.isSaving)}
      ?disabled=${!this.#canCreate()}
      @click=${() => this.#createGroup()}
    >
      ${this.isSaving ? html`<span class="spinner"></span>` : "Create"}
    </button>`;
  }

  #chipsTemplate(): TemplateResult | typeof nothing {
    if (this.#members.size === 0) return nothing;
    return html`<ul class="new-chat-members" aria-label="Chosen people">
      ${repeat(
        this.#members.values(),
        ({ did }) => did,
        (member) => html`<li class="new-chat-member">
          ${avatarTemplate({ author: member, clickAction: "none" })}
          <span class="new-chat-member-name" dir="auto">${getDisplayName(member)}</span>
          <button
            type="button"
            class="icon-button"
            aria-label=${`Remove ${getDisplayName(member)} from group chat`}
            @click=${() => this.#removeMember(member.did)}
          >
            ${closeIconTemplate()}
          </button>
        </li>`,
      )}
    </ul>`;
  }

  /**
   * Shows search results once something other than spaces is typed, and suggestions until then.
   * The step decides which test a person has to pass: being messaged, or being added to a group.
   */
  #peopleTemplate(step: "chat" | "members"): TemplateResult {
    const currentUserDid = this.data.derived.$currentUserDid.get();
    const passes = step === "chat" ? canBeMessaged : canBeAddedToGroup;
    if (this.store.$query.get().trim()) {
      // Found people who don't pass stay in the list as disabled rows with a hint, so a search for
      // them doesn't look as if it had failed.
      return this.foundTemplate((found) =>
        this.#listTemplate(step, found && partitionRows(found, currentUserDid, passes), "No results"),
      );
    }
    const suggested = this.getSuggested();
    // Suggestions, unlike search results, drop whoever doesn't pass before the rows are arranged.
    const suggestions = suggested && partitionRows(suggested.filter(passes), currentUserDid, passes);
    return html`${step === "chat" && this.groupChatsEnabled ? this.#groupEntryTemplate() : nothing}
    ${suggestions?.length ? html`<h3 class="new-chat-heading">Suggested</h3>` : nothing}
    ${this.#listTemplate(
      step,
      suggestions,
      step === "chat" ? "Search for someone to message" : "Search for people to add",
    )}`;
  }

  #listTemplate(step: "chat" | "members", profiles: Profile[] | null, emptyMessage: string): TemplateResult {
    const rows: Partial<ProfileFeedOptions> =
      step === "chat" ? this.#getChatRows(profiles) : this.#getMemberRows(profiles);
    return profileFeedTemplate({
      profiles,
      compact: true,
      skeletonCount: SKELETON_COUNT,
      emptyMessage,
      ...rows,
    });
  }

  /**
   * The same test decides on the disabled rows and on the hint, so each row disabled here also
   * says why.
   */
  #getChatRows(profiles: Profile[] | null): Partial<ProfileFeedOptions> {
    return {
      disabledProfiles: profiles?.filter((profile) => !canBeMessaged(profile)).map(({ did }) => did),
      rightItemTemplate: (profile) => (canBeMessaged(profile) ? nothing : hintTemplate("Can't be messaged")),
      clickAction: (profile) => void this.#startChat(profile),
    };
  }

  #getMemberRows(profiles: Profile[] | null): Partial<ProfileFeedOptions> {
    const isFull = this.#isAtCap();
    // In a full group those already chosen stay open, because a click on them is the way to take
    // them out again.
    const isOpen = (profile: Profile) =>
      canBeAddedToGroup(profile) && (!isFull || this.#members.has(profile.did));
    return {
      disabledProfiles: profiles?.filter((profile) => !isOpen(profile)).map(({ did }) => did),
      rightItemTemplate: (profile) =>
        canBeAddedToGroup(profile)
          ? memberToggleTemplate(this.#members.has(profile.did))
          : hintTemplate("Can't be added"),
      clickAction: (profile) => this.#toggleMember(profile),
    };
  }

  #groupEntryTemplate(): TemplateResult {
    // Only a plain false forbids it; a status that is missing or still loading counts as allowed.
    const canCreate = this.data.derived.$chatActorStatus.get()?.canCreateGroups !== false;
    return html`<button
      type="button"
      class=${classnames("new-chat-group-entry", { disabled: !canCreate })}
      @click=${() => this.#startGroup()}
    >
      <span class="new-chat-group-icon">${usersIconTemplate()}</span>
      <span>New group chat</span>
      ${chevronRightIconTemplate()}
    </button>`;
  }

  #nameFieldTemplate(): TemplateResult {
    const length = graphemeCount(this.#groupName);
    const isTooLong = length > MAX_GROUP_NAME_GRAPHEME_LENGTH;
    // live compares with what the field really holds, not with what was last drawn. As each input
    // event redraws with the text just typed, the field isn't written again and the caret stays.
    // Enter creates the group unless it confirms a word of an input method.
    return html`<div class="new-chat-name field">
      <input
        type="text"
        class="text-field"
        placeholder="Group name"
        aria-label="Group name"
        aria-describedby="new-chat-name-counter"
        aria-invalid=${String(isTooLong)}
        autocomplete="off"
        autocorrect="off"
        spellcheck="false"
        dir="auto"
        .value=${live(this.#groupName)}
        @input=${(event: InputChange) => {
          this.#groupName = event.target.value;
          this.#keepGroup();
          this.draw();
        }}
        @keydown=${(event: KeyboardEvent) => {
          if (event.key !== "Enter" || isComposingKey(event)) return;
          event.preventDefault();
          void this.#createGroup();
        }}
      />
      <span id="new-chat-name-counter" class=${classnames("field-counter", { overflow: isTooLong })}
        >${length}/${MAX_GROUP_NAME_GRAPHEME_LENGTH}</span
      >
    </div>`;
  }

  /**
   * Checks the members once more, because a group taken back from an earlier page can hold
   * somebody who can't be added.
   */
  #chosenTemplate(): TemplateResult {
    return html`<h3 class="new-chat-heading">New group chat with:</h3>
      ${profileFeedTemplate({
        profiles: [...this.#members.values()],
        compact: true,
        clickAction: "none",
        rightItemTemplate: (profile) =>
          canBeAddedToGroup(profile) ? nothing : hintTemplate("Can't be added"),
      })}`;
  }

  // Steps

  #goTo(step: Step): void {
    // The order matters: the step is set before drawing, and the drawing has to be done before the
    // input is looked up, since the naming step has a field of its own. preventScroll keeps the
    // focus from undoing the scroll to the top.
    this.store.$step.set(step);
    this.draw();
    this.scrollToFirst();
    this.dialog.querySelector("input")?.focus({ preventScroll: true });
  }

  /**
   * Goes back one step and forgets what belonged to the step being left: from "name" only the
   * name, from "members" the chosen people as well.
   */
  #goBack(): void {
    this.#groupName = "";
    const isNaming = untrack(() => this.store.$step.get()) === "name";
    if (!isNaming) this.#members.clear();
    // Saved after the clearing, so that a later page doesn't bring back what was just given up.
    this.#keepGroup();
    if (isNaming) {
      this.#goTo("members");
      return;
    }
    // The first two steps share one query, so text typed to find members would otherwise go on
    // filtering the people to message.
    if (untrack(() => this.store.$query.get())) this._onSearchInput("");
    this.#goTo("chat");
  }

  #startGroup(): void {
    if (this.data.derived.$chatActorStatus.get()?.canCreateGroups === false) {
      alertModal("Your account must be at least 7 days old to create a new group chat.", {
        title: "Your account is too new",
      });
      return;
    }
    this.#goTo("members");
  }

  // Members

  /** The creator is a member too. */
  #isAtCap(): boolean {
    const limit = this.data.derived.$chatActorStatus.get()?.groupMemberLimit;
    // A missing or zero limit means no cap. With a limit of 50 the group is full at 49 chosen
    // people, the creator being the fiftieth.
    return Boolean(limit) && this.#members.size >= Number(limit) - 1;
  }

  #toggleMember(profile: Profile): void {
    if (this.#members.has(profile.did)) {
      this.#removeMember(profile.did);
      return;
    }
    // Guards the limit itself, apart from the disabled rows; removing somebody has already
    // returned above and stays possible in a full group.
    if (this.#isAtCap()) return;
    this.#members.set(profile.did, profile);
    this.#keepGroup();
    // A search has done its work once its person is chosen, so it is cleared for the next name;
    // without one a plain redraw shows the new chip.
    if (untrack(() => this.store.$query.get())) this.clearSearch();
    else this.draw();
    // The map keeps the order of choosing, so the newest chip is the last one and is brought into
    // view.
    const chips = this.dialog.querySelector(".new-chat-members");
    chips?.lastElementChild?.scrollIntoView({ block: "nearest", inline: "end" });
  }

  #removeMember(did: string): void {
    this.#members.delete(did);
    this.#keepGroup();
    this.draw();
  }

  // Chats

  /** Whoever has gone on meanwhile stays there. */
  async #openOnceBegun(beginning: Promise<Pick<ConvoView, "id">>): Promise<void> {
    // The request was started by the caller in the same turn, so this is the page on which the
    // user asked for the chat.
    const { href } = window.location;
    // A failure is thrown from here to the caller, which words the toast for its own case.
    const { id } = await beginning;
    if (window.location.href === href) void window.router.go(linkToConvo(id));
  }

  async #startChat({ did }: Profile): Promise<void> {
    // Closes at once without waiting for the conversation; a failure can therefore only be told by
    // toast.
    void this.close();
    try {
      await this.#openOnceBegun(this.data.declarative.ensureConvoForProfile(did));
    } catch (error) {
      console.error("Failed to start chat", error);
      showToast(createChatErrorToastMessage(error), { style: "error" });
    }
  }

  /**
   * Refuses while a request is running, which is what stops a second Enter or click from creating
   * a second group. A name of nothing but spaces counts as empty.
   */
  #canCreate(): boolean {
    const name = this.#groupName.trim();
    return !this.isSaving && name !== "" && graphemeCount(name) <= MAX_GROUP_NAME_GRAPHEME_LENGTH;
  }

  /**
   * Sends the group, then opens its chat and closes the dialog. On failure the dialog stays with
   * its members and name, ready for another try.
   */
  async #createGroup(): Promise<void> {
    if (!this.#canCreate()) return;
    this.isSaving = true;
    this.draw();
    // When the page ends now the group is most likely there: offered once more, it would be founded twice.
    keepUnsent("group", null);
    try {
      // Taken in the order of choosing. The creator isn't among them.
      const memberDids = [...this.#members.keys()];
      await this.#openOnceBegun(this.data.mutations.createGroupChat(this.#groupName.trim(), memberDids));
      void this.close();
    } catch (error) {
      console.error("Failed to create group chat", error);
      // Kept again only while the dialog is still wanted: if it was closed meanwhile, the listener
      // that forgets the group has already run and wouldn't clear it a second time.
      if (this.isMeantOpen) this.#keepGroup();
      // The toast is left out when offerSignIn takes care of the error.
      if (!offerSignIn(error)) showToast(createGroupErrorToastMessage(error), { style: "error" });
    } finally {
      // Released after success and failure alike, and ahead of the redraw, so that the spinner
      // goes and "Create" can be used again.
      this.isSaving = false;
      this.draw();
    }
  }
}
NewChatDialog.register();

const hintTemplate = (text: string): TemplateResult => html`<span class="new-chat-hint">${text}</span>`;

/**
 * The check mark is only visible, so hidden text tells screen readers that the person is chosen.
 */
const memberToggleTemplate = (isChosen: boolean): TemplateResult =>
  html`<span class=${classnames("new-chat-toggle", { chosen: isChosen })}>
    ${isChosen ? html`${checkIconTemplate()}<span class="visually-hidden">Chosen</span>` : nothing}
  </span>`;
