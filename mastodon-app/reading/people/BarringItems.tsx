/*
 * Draws the menu entries with which the user mutes, blocks or reports an account, takes it off
 * their followers, or undoes a mute or block. BarringItems picks the entries that fit the
 * relationship and gives them one shared run function. An entry hands run a request made by
 * createBarring, along with the words for its outcome. Run sends the request through
 * related.change and, if that answers with something truthy, shows a notice and has lists of
 * people read again. Reporting goes another way: it just sets the account in states for the report
 * dialog.
 */
import { MenuItem } from "@szhsin/react-menu";
import type { mastodon } from "masto";
import { RichText } from "../../core/i18n/RichText.tsx";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { DirectionalSubMenu } from "../../core/kit/menus/DirectionalSubMenu.tsx";
import { MenuConfirm } from "../../core/kit/menus/MenuConfirm.tsx";
import {
  MUTE_DURATIONS,
  MUTE_DURATIONS_LABELS,
  type MuteDuration,
} from "../../core/kit/people/muteDurations.ts";
import type { Relationship } from "../../core/kit/people/relationships.ts";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { states } from "../../core/state/states.ts";
import { canRemoveFollowers, createBarring } from "./barPeople.ts";
import type { RelatedAccount } from "./useRelatedAccount.ts";

const MUTE_MENU_SHIFT = 16;

/**
 * Takes the place numbered 0 in the RichText texts below, which holds the username.
 */
const handle = <span class="bidi-isolate" />;

/**
 * A label is either a function that brings its finished text or a text that still goes through t.
 * Both are resolved while drawing, not when the module loads.
 */
function getDurationLabel(duration: MuteDuration): string {
  const label = MUTE_DURATIONS_LABELS[duration];
  return typeof label === "function" ? label() : t(label);
}

/** Lists opened beside this one show people as they stand to the user, so they are read again. */
function reloadPeople(id: string): void {
  // The counter makes each call a change of its own, also when the same list is named twice: after
  // a second mute the id is still "mute", but the counter has gone from 3 to 4, say.
  states.reloadGenericAccounts = { id, counter: states.reloadGenericAccounts.counter + 1 };
}

interface BarringItemsProps {
  username: string;
  /** On the user's own server */
  account: mastodon.v1.Account;
  relationship: Relationship;
  related: RelatedAccount;
}

/** Keeps somebody away from the user, for a time or for good. */
export function BarringItems({ username, account, relationship, related }: BarringItemsProps) {
  const { muting, blocking, followedBy } = relationship;
  const barring = createBarring(account, relationship);

  const run: Run = async (work, { done, failed, listName }) => {
    // Where an entry brings no words for a failure, tell stays undefined and what to say is left
    // to related.change.
    const tell = failed === undefined ? undefined : () => showToastNotice(failed);
    // A falsy answer ends it here, so a failed change neither claims success nor makes the lists
    // load again.
    if (!(await related.change(work, tell))) return;
    showToastNotice(done);
    reloadPeople(listName);
  };

  // The promise is dropped with void: the entries hand their change over and don't wait for its
  // outcome.
  const props = { username, barring, run: (...change: Parameters<Run>) => void run(...change) };
  return (
    <>
      {muting ? <UnmuteItem {...props} /> : <MuteItems {...props} />}
      {followedBy && canRemoveFollowers() && <RemovalItem {...props} />}
      <BlockItem {...props} isBlocked={Boolean(blocking)} />
      <MenuItem className="danger" onClick={() => (states.showReportModal = { account })}>
        <Icon icon="flag" />{" "}
        <span>
          <RichText text="Report <0>@{username}</0>…" values={{ username }} components={[handle]} />
        </span>
      </MenuItem>
    </>
  );
}

interface Outcome {
  done: string;
  /** In place of the server's reason */
  failed?: string;
  /** Which lists of people it changes */
  listName: string;
}
/**
 * Work is a function rather than a promise, so nothing is sent before run passes it on.
 */
type Run = (work: () => Promise<Relationship>, outcome: Outcome) => unknown;

interface BarringItemProps {
  username: string;
  barring: ReturnType<typeof createBarring>;
  run: Run;
}

const UnmuteItem = ({ username, barring, run }: BarringItemProps) => (
  <MenuItem
    onClick={() => run(barring.unmute, { done: t("Unmuted @{username}", { username }), listName: "mute" })}
  >
    <Icon icon="unmute" />{" "}
    <span>
      <RichText text="Unmute <0>@{username}</0>" values={{ username }} components={[handle]} />
    </span>
  </MenuItem>
);

function MuteItems({ username, barring, run }: BarringItemProps) {
  // Muting needs the duration, so the request is wrapped in a function here, while the other
  // entries pass theirs as they are. The label chosen in the menu is also the one that the notice
  // repeats.
  const mute = (duration: MuteDuration, label: string) =>
    run(() => barring.mute(duration), {
      done: t("Muted @{username} for {0}", { username, 0: label }),
      failed: t("Unable to mute @{username}", { username }),
      listName: "mute",
    });
  return (
    <DirectionalSubMenu
      menuClassName="menu-blur"
      openTrigger="clickOnly"
      direction="bottom"
      overflow="auto"
      shift={MUTE_MENU_SHIFT}
      label={
        <>
          <Icon icon="mute" />
          <span class="menu-grow">
            <RichText text="Mute <0>@{username}</0>…" values={{ username }} components={[handle]} />
          </span>
          <Icon icon="time" />
        </>
      }
    >
      {MUTE_DURATIONS.map((duration) => {
        const label = getDurationLabel(duration);
        return (
          <MenuItem key={duration} onClick={() => mute(duration, label)}>
            {label}
          </MenuItem>
        );
      })}
    </DirectionalSubMenu>
  );
}

/**
 * The request hangs on the confirming entry, not on the first click. No failed text is given, so a
 * failure is told in the way that related.change has for it.
 */
const RemovalItem = ({ username, barring, run }: BarringItemProps) => (
  <MenuConfirm
    subMenu
    menuItemClassName="danger"
    confirmLabel={
      <RichText
        text="Remove <0>@{username}</0> from followers?"
        values={{ username }}
        components={[handle]}
      />
    }
    onClick={() =>
      run(barring.removeFollower, {
        done: t("@{username} removed from followers", { username }),
        listName: "followers",
      })
    }
  >
    <>
      <Icon icon="user-x" /> <span>{t("Remove follower…")}</span>
    </>
  </MenuConfirm>
);

/**
 * Serves both directions. With isBlocked true the confirmation is switched off and the click leads
 * to unblock; with false the user is asked first and the click leads to block. Both name the
 * "block" list, since either one changes who stands in it.
 */
function BlockItem({ username, barring, run, isBlocked }: BarringItemProps & { isBlocked: boolean }) {
  const change = () =>
    isBlocked
      ? run(barring.unblock, {
          done: t("Unblocked @{username}", { username }),
          failed: t("Unable to unblock @{username}", { username }),
          listName: "block",
        })
      : run(barring.block, {
          done: t("Blocked @{username}", { username }),
          failed: t("Unable to block @{username}", { username }),
          listName: "block",
        });
  return (
    <MenuConfirm
      subMenu
      confirm={!isBlocked}
      menuItemClassName="danger"
      confirmLabel={
        <>
          <Icon icon="block" />{" "}
          <span>
            <RichText text="Block <0>@{username}</0>?" values={{ username }} components={[handle]} />
          </span>
        </>
      }
      onClick={change}
    >
      <>
        <Icon icon={isBlocked ? "unblock" : "block"} />{" "}
        <span>
          <RichText
            text={isBlocked ? "Unblock <0>@{username}</0>" : "Block <0>@{username}</0>…"}
            values={{ username }}
            components={[handle]}
          />
        </span>
      </>
    </MenuConfirm>
  );
}
