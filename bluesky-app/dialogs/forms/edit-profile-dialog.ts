/*
 * Holds the profile as it was given beside what the user has entered, and derives from the
 * difference whether there is something to save and what to send. `setProfile` fills both and
 * starts the sheet afresh; typing then changes the entered side alone. When the user saves, the
 * base class asks for the event, which carries the changed texts, the compressed pictures and the
 * callbacks through which the opener answers.
 */
import { html, type TemplateResult } from "lit-html";
import { avatarThumbnailUrl, cdnImageUrl } from "../../core/dataHelpers.ts";
import { graphemeCount } from "../../core/utils.ts";
import type { Profile } from "../../core/wire.ts";
import { FormPicture } from "./form-sheet/formPicture.ts";
import { FormSheet, type SaveCallbacks } from "./form-sheet.ts";

/**
 * Both limits count characters as a reader sees them, so an emoji made of several code points
 * counts as one.
 */
const MAX_DISPLAY_NAME_LENGTH = 64;
const MAX_DESCRIPTION_LENGTH = 256;

/** Only what the user has changed: another device may have changed the rest meanwhile. */
interface ProfileUpdates {
  /**
   * A missing key means unchanged; an empty string means that the user has cleared the field.
   */
  displayName?: string;
  description?: string;
  /** Null leaves the stored picture, unless it is removed. */
  avatarBlob: Blob | null;
  /**
   * Null with `removeBanner` false keeps the stored banner, null with true takes it away. The
   * avatar's pair works the same way.
   */
  bannerBlob: Blob | null;
  removeAvatar: boolean;
  removeBanner: boolean;
}
export interface ProfileSaveDetail extends SaveCallbacks {
  profileUpdates: ProfileUpdates;
}

/** Edits the name, description and pictures of the user's own profile, and hands them over as "profile-save". */
export class EditProfileDialog extends FormSheet {
  protected readonly closingEvent = "edit-profile-closed";
  protected readonly texts = {
    title: "Edit profile",
    saveLabel: "Save",
    discardTitle: "Discard changes?",
    discardMessage: "Are you sure you want to discard your changes?",
    failure: "Failed to save profile. Please try again.",
    refusedLog: "Failed to update profile:",
    brokenLog: "Error saving profile:",
  };
  readonly #avatar = new FormPicture("Avatar", {
    aspectRatio: 1,
    shape: "circle",
    fallbackUrl: "/img/avatar-fallback.svg",
  });
  readonly #banner = new FormPicture("Banner", { aspectRatio: 3, shape: "square" });
  #profile: Profile | null = null;
  #displayName = "";
  #description = "";

  /**
   * The profile becomes the baseline that later comparisons use. `startAfresh` comes last: it
   * draws from these fields and may then put back what an earlier page had kept.
   */
  setProfile(profile: Profile, freshness?: { isNewest: boolean }): void {
    this.#profile = profile;
    this.#displayName = profile.displayName ?? "";
    this.#description = profile.description ?? "";
    this.#avatar.reset(profile.avatar ? cdnImageUrl(avatarThumbnailUrl(profile.avatar)) : null);
    this.#banner.reset(profile.banner ? cdnImageUrl(profile.banner) : null);
    this.startAfresh(freshness);
  }

  /**
   * A missing name counts as an empty one, so typing "Ana" and deleting it again leaves nothing to
   * save or to ask about.
   */
  protected _isDirty(): boolean {
    const profile = this.#profile;
    if (!profile) return false;
    return (
      this.#displayName !== (profile.displayName ?? "") ||
      this.#description !== (profile.description ?? "") ||
      this.#avatar.hasChanged ||
      this.#banner.hasChanged
    );
  }

  /**
   * The base class asks this for the button and again when saving starts, so `isSaving` also stops
   * a second press. A name of 64 characters passes, one of 65 doesn't.
   */
  protected _canSave(): boolean {
    return (
      this._isDirty() &&
      !this.isSaving &&
      graphemeCount(this.#displayName) <= MAX_DISPLAY_NAME_LENGTH &&
      graphemeCount(this.#description) <= MAX_DESCRIPTION_LENGTH
    );
  }

  /**
   * Runs at each draw. The handlers just store the value, because the base class draws again right
   * after them.
   */
  protected fieldsTemplate(): TemplateResult {
    return html`<div class="form-profile-pictures">
        ${this.pictureTemplate(this.#banner)} ${this.pictureTemplate(this.#avatar)}
      </div>
      ${this.textFieldTemplate({
        id: "edit-profile-name",
        label: "Display Name",
        value: this.#displayName,
        maxGraphemes: MAX_DISPLAY_NAME_LENGTH,
        onInput: (value) => {
          this.#displayName = value;
        },
      })}
      ${this.textFieldTemplate({
        id: "edit-profile-description",
        label: "Description",
        value: this.#description,
        maxGraphemes: MAX_DESCRIPTION_LENGTH,
        isLong: true,
        onInput: (value) => {
          this.#description = value;
        },
      })}`;
  }

  protected async createSaveEvent(callbacks: SaveCallbacks): Promise<CustomEvent<ProfileSaveDetail>> {
    const { displayName: nameBefore = "", description: descriptionBefore = "" } = this.#profile ?? {};
    // Spreading `false` adds no key. If the name "Ana" was cleared and the description left alone,
    // this is `{ displayName: "" }`.
    const texts = {
      ...(this.#displayName !== nameBefore && { displayName: this.#displayName }),
      ...(this.#description !== descriptionBefore && { description: this.#description }),
    };
    // One after the other: each takes much of a phone's memory.
    const avatarBlob = await this.#avatar.compress();
    const bannerBlob = await this.#banner.compress();
    const profileUpdates = {
      ...texts,
      avatarBlob,
      bannerBlob,
      removeAvatar: this.#avatar.isRemoved,
      removeBanner: this.#banner.isRemoved,
    };
    // The callbacks travel in the detail. Until one of them is called, the sheet stays in its
    // saving state.
    return new CustomEvent("profile-save", { detail: { profileUpdates, ...callbacks } });
  }
}
EditProfileDialog.register();
