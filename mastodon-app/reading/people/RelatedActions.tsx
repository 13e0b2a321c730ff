/*
 * Puts together the relation tags, the buttons and the sheets that belong to one account.
 * `useRelatedAccount` supplies a single `related` object, which the tags, the actions menu and the
 * follow button share, so they work from the same relationship. `info` is the account as read from
 * `instance`, while `related.account` gives the id that the list and note sheets need. The tags
 * and the menu open sheets through the same state, so one is open at a time.
 */
import type { mastodon } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import { supportsFeature } from "../../core/api/features.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { t } from "../../core/i18n/t.ts";
import { niceDateTime } from "../../core/kit/dates/niceDateTime.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { ModalSheet } from "../../core/kit/sheets/ModalSheet.tsx";
import { useOpened } from "../../core/kit/sheets/useOpened.ts";
import { AccountActionsMenu } from "./AccountActionsMenu.tsx";
import { AddRemoveListsSheet } from "./AddRemoveListsSheet.tsx";
import { FollowButton } from "./FollowButton.tsx";
import { PrivateNoteSheet } from "./PrivateNoteSheet.tsx";
import { showAccountCode } from "./showAccountCode.ts";
import { TranslatedBio } from "./TranslatedBio.tsx";
import { type KnownRelationship, type RelatedAccount, useRelatedAccount } from "./useRelatedAccount.ts";
import "./people.css";

/** Open only if the account features anybody, after the user has begun to follow it. */
export type EndorsementsPanel = boolean | "onlyOpenIfHasEndorsements";

export interface RelatedActionsProps {
  info: mastodon.v1.Account;
  /** The server that the account was read from */
  instance: string;
  /** On the account's page */
  standalone?: boolean;
  /** Whether it can be asked whom the account features */
  canEndorse: boolean;
  /**
   * Has to be set for a follow to open the endorsements; the actions menu receives it too.
   */
  showEndorsements?: boolean;
  /**
   * Held by the parent. Any truthy value, the string included, counts as already open and stops
   * the panel from being offered again.
   */
  renderEndorsements: EndorsementsPanel;
  setRenderEndorsements: (panel: EndorsementsPanel) => void;
  onRelationshipChange: (related: KnownRelationship) => void;
  /**
   * Called only from the edit button, which appears for the user's own account when `standalone`
   * is set and the user is logged in.
   */
  setShowEditProfile: (isShown: boolean) => void;
}

/**
 * One value for all three sheets, so opening one replaces another.
 */
type OwnSheet = "bio" | "lists" | "note";

/** How the user stands to an account, and what can be done to it. */
export function RelatedActions(props: RelatedActionsProps) {
  const { info, instance, standalone, showEndorsements, renderEndorsements, setRenderEndorsements } = props;
  const related = useRelatedAccount(info, instance, props.onRelationshipChange);
  const { opened: sheet, open: setSheet, close } = useOpened<OwnSheet>();
  // `account` may be missing although `info` is there. The bio sheet needs only `info` and opens
  // regardless, while the sheets for lists and notes also wait for `account`.
  const { account, isSelf, relationship, state } = related;
  // Guards the QR code, the edit button and the follow button. The actions menu is rendered either
  // way and gets no such flag.
  const { authenticated } = clientApi();
  // All three must hold: the caller allows asking, the panel isn't open yet, and the server
  // supports the feature.
  const canShowEndorsements =
    props.canEndorse && !renderEndorsements && supportsFeature("@mastodon/endorsements");

  // Runs after a confirmed follow. It passes the string, so that the panel opens only if there is
  // somebody to show, whereas the menu's own entry passes `true`. Once set, the value makes
  // `canShowEndorsements` false, and a second follow doesn't ask again.
  function handleFollow() {
    if (showEndorsements && canShowEndorsements) setRenderEndorsements("onlyOpenIfHasEndorsements");
  }

  return (
    <>
      <RelationTags info={info} related={related} onNoteClick={() => setSheet("note")} />
      <div class="related-buttons">
        {authenticated && isSelf && (
          <button type="button" class="icon-btn" onClick={() => showAccountCode(info, instance)}>
            <Icon icon="qrcode" size="l" alt={t("QR code")} />
          </button>
        )}
        <AccountActionsMenu
          info={info}
          instance={instance}
          related={related}
          canShowEndorsements={canShowEndorsements}
          showEndorsements={Boolean(showEndorsements)}
          onShowEndorsements={() => setRenderEndorsements(true)}
          onOpen={setSheet}
        />
        {isSelf
          ? standalone &&
            authenticated && (
              <button
                type="button"
                class="btn"
                disabled={state === "loading"}
                onClick={() => props.setShowEditProfile(true)}
              >
                {t("Edit profile")}
              </button>
            )
          : authenticated && <FollowButton info={info} related={related} onFollow={handleFollow} />}
      </div>
      {sheet === "bio" && (
        <ModalSheet onClose={close}>
          <TranslatedBio note={info.note} fields={info.fields} onClose={close} />
        </ModalSheet>
      )}
      {sheet === "lists" && account && (
        <ModalSheet onClose={close}>
          <AddRemoveListsSheet accountID={account.id} onClose={close} />
        </ModalSheet>
      )}
      {sheet === "note" && account && (
        <ModalSheet onClose={close}>
          <PrivateNoteSheet
            account={account}
            note={relationship?.note ?? ""}
            onRelationshipChange={related.setRelationship}
            onClose={close}
          />
        </ModalSheet>
      )}
    </>
  );
}

interface RelationTagsProps {
  info: mastodon.v1.Account;
  related: RelatedAccount;
  /**
   * Opens the note sheet from the tag; the tag exists only while there is a note, so a first note
   * has to start elsewhere.
   */
  onNoteClick: () => void;
}

/**
 * "Follows you" takes the place of the date of the last post, so the two are never shown together.
 * Muted, blocked and the note are independent of that and of each other.
 */
function RelationTags({ info, related: { relationship }, onNoteClick }: RelationTagsProps) {
  // Before a relationship is known, the empty object leaves all four undefined: no tags appear,
  // but the last post's date still can.
  const { followedBy, muting, blocking, note } = relationship ?? {};
  return (
    <p class="relation-tags">
      {followedBy ? (
        <span class="tag">{t("Follows you")}</span>
      ) : (
        info.lastStatusAt && (
          <small class="insignificant">
            <RichText
              text="Last post: <0>{0}</0>"
              values={[niceDateTime(info.lastStatusAt, { hideTime: true })]}
              components={[<span key="date" class="ib" />]}
            />
          </small>
        )
      )}
      {muting && <span class="tag danger">{t("Muted")}</span>}
      {blocking && <span class="tag danger">{t("Blocked")}</span>}
      {note && (
        <button type="button" class="private-note-tag" title={t("Notes")} dir="auto" onClick={onNoteClick}>
          {note}
        </button>
      )}
    </p>
  );
}
