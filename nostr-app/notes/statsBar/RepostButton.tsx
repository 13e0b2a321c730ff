/*
 * Shows how often a note was reposted and lets the user repost or quote it, from a menu or, on a
 * small screen, a drawer. The button reads stats and the running state by key, while the action
 * runs under the same name, so both agree on what is busy. A repost first passes the login check,
 * then learns what the user did elsewhere, checks the account again and publishes. The resulting
 * event goes into the stats, from which the button takes its mark.
 */
import { PencilLine, Repeat } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import { type ReactElement, useState } from "react";
import { useComposer } from "../../providers/contexts/ComposerContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { guardAccount } from "../../providers/guardAccount.ts";
import { useIsRunning } from "../../providers/hooks/useIsRunning.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { showFailure } from "../../providers/showFailure.ts";
import { createRepostDraftEvent } from "../../services/events/actionDrafts.ts";
import { getNoteBech32Id } from "../../services/events/bech32Ids.ts";
import type { Stuff } from "../../services/threads/stuff.ts";
import { runOnce } from "../../services/util/singleRuns.ts";
import { DropdownMenuItem } from "../../ui/DropdownMenuItems.tsx";
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from "../../ui/menus/DropdownMenu.tsx";
import { Drawer, DrawerContent, DrawerTrigger } from "../../ui/overlays/Drawer.tsx";
import { DrawerRow, DrawerRows } from "../../ui/overlays/DrawerRows.tsx";
import { formatCount } from "../stats/formatCount.ts";
import { stuffStatsService } from "../stats/stuffStatsService.ts";
import { useStuff, useStuffStats } from "../stats/useStuffStats.ts";
import { useTrustedRepostCount } from "../stats/useTrustedCount.ts";
import { learnOwnActions } from "./learnOwnActions.ts";
import { StatsButton } from "./StatsButton.tsx";

/**
 * Longer than the 2 seconds that learnOwnActions may take, so the spinner still shows when
 * publishing begins after a silent relay.
 */
const SPINNER_LIMIT_MS = 5000;

/** Passes a note on, as it is or with words of one's own. */
export function RepostButton({ stuff }: { stuff: Stuff }) {
  const t = useMessages();
  const { pubkey } = useNostr();
  const { event, stuffKey } = useStuff(stuff);
  const stats = useStuffStats(stuffKey);
  const count = useTrustedRepostCount(stuffKey);
  const isBusy = useIsRunning(getRunName(pubkey, stuffKey));
  // Nobody logged in counts as not having reposted, and so do stats that haven't come yet.
  const hasReposted = pubkey !== null && (stats?.repostPubkeySet?.has(pubkey) ?? false);

  const button = (
    <StatsButton
      title={t("Repost")}
      icon={<Repeat aria-hidden />}
      count={formatCount(count)}
      isOn={hasReposted}
      isBusy={isBusy}
      disabled={!event}
    />
  );
  // Something outside the network has no event to repost, so its button stands disabled and
  // without a menu.
  if (!event) return button;
  return (
    <RepostChoice event={event} stuffKey={stuffKey} canRepost={!hasReposted && !isBusy}>
      {button}
    </RepostChoice>
  );
}

/**
 * Used both to start the run and to watch it. If the two names differed, the button would never
 * look busy. The account is part of it, so one user's repost doesn't mark the button for another.
 */
const getRunName = (pubkey: string | null, stuffKey: string) => `repost ${pubkey} ${stuffKey}`;

interface RepostTarget {
  event: NostrEvent;
  stuffKey: string;
}

/** Publishes at most one repost, also of what was reposted before this page knew of it. */
function useRepost({ event, stuffKey }: RepostTarget) {
  const t = useMessages();
  const { pubkey, publish, checkLogin, followAccount } = useNostr();

  // Reads the service at each call, not the stats of the last render: repost() asks twice, and the
  // second answer must include what was learned in between.
  const hasReposted = () =>
    pubkey !== null && (stuffStatsService.getStuffStats(stuffKey)?.repostPubkeySet?.has(pubkey) ?? false);

  async function repost(): Promise<void> {
    // Made before anything is awaited, so that it starts from the account with which the repost
    // began.
    const checkAccount = guardAccount(followAccount);
    try {
      if (!hasReposted()) await learnOwnActions(event, pubkey);
      // The wait above can take 2 seconds, in which the user may switch accounts. This has to come
      // right before publishing.
      checkAccount();
      // Relays may have told of a repost made on another device. That is no failure, so it ends
      // without a message.
      if (hasReposted()) return;
      // Counts the repost at once, without waiting for a relay to send it back. If publishing
      // fails, the stats stay as they were.
      stuffStatsService.updateStuffStatsByEvents([await publish(createRepostDraftEvent(event))]);
    } catch (error) {
      showFailure(t("Failed to repost"), error);
    }
  }
  // The run starts inside the login check, so the spinner doesn't turn while the user is still
  // logging in.
  return () => checkLogin(() => runOnce(getRunName(pubkey, stuffKey), repost, { showFor: SPINNER_LIMIT_MS }));
}

interface RepostChoiceProps extends RepostTarget {
  canRepost: boolean;
  /** The button that opens it. */
  children: ReactElement;
}

function RepostChoice({ event, stuffKey, canRepost, children }: RepostChoiceProps) {
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  const { checkLogin } = useNostr();
  const { openPostEditor } = useComposer();
  const [isDrawerOpen, setIsDrawerOpen] = useState(false);
  const repost = useRepost({ event, stuffKey });
  // The line break at the start leaves an empty first line for the user's own words above the
  // quoted note.
  const quote = () =>
    checkLogin(() => openPostEditor?.({ defaultContent: `\nnostr:${getNoteBech32Id(event)}` }));
  // Quoting stays possible after a repost and during one, but needs an editor. Without one the
  // choice is left out instead of being disabled.
  const choices = [
    { label: t("Repost"), Icon: Repeat, run: repost, isDisabled: !canRepost },
    ...(openPostEditor ? [{ label: t("Quote"), Icon: PencilLine, run: quote, isDisabled: false }] : []),
  ];

  if (!isSmallScreen) {
    return (
      <DropdownMenu>
        <DropdownMenuTrigger asChild>{children}</DropdownMenuTrigger>
        <DropdownMenuContent align="start">
          {choices.map(({ label, Icon, run, isDisabled }) => (
            <DropdownMenuItem key={label} disabled={isDisabled} onSelect={run}>
              <Icon aria-hidden />
              {label}
            </DropdownMenuItem>
          ))}
        </DropdownMenuContent>
      </DropdownMenu>
    );
  }
  return (
    <Drawer open={isDrawerOpen} onOpenChange={setIsDrawerOpen}>
      <DrawerTrigger asChild>{children}</DrawerTrigger>
      <DrawerContent title={t("Repost")}>
        <DrawerRows>
          {choices.map(({ label, Icon, run, isDisabled }) => (
            <DrawerRow
              key={label}
              disabled={isDisabled}
              onClick={() => {
                // Closes first, so that the drawer isn't in the way of a login or of the editor
                // that the choice may open.
                setIsDrawerOpen(false);
                run();
              }}
            >
              <Icon aria-hidden />
              {label}
            </DrawerRow>
          ))}
        </DrawerRows>
      </DrawerContent>
    </Drawer>
  );
}
