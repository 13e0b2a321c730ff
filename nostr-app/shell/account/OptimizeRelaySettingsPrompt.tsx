/*
 * Asks users with more than five relays for reading or for writing whether they want to change
 * that. A list that is too long, not yet answered and not silenced for good makes the question
 * wanted, and useFreeMoment then delays it until it disturbs nobody. Every answer goes through
 * close, which remembers the list as answered. Small screens get a drawer and others an alert
 * dialog, with the same texts and actions.
 */
import { useLayoutEffect, useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { RelayList } from "../../services/events/relayList.ts";
import { toRelaySettings } from "../../services/links.ts";
import { localStorageService } from "../../services/singletons.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { isInField } from "../../ui/navigation/pageFocus.ts";
import { useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from "../../ui/overlays/AlertDialog.tsx";
import { Drawer, DrawerContent, DrawerDescription, DrawerTitle } from "../../ui/overlays/Drawer.tsx";
import { modalManager } from "../../ui/overlays/modalManager.ts";
import { OverlayHeader } from "../../ui/overlays/OverlayParts.tsx";
import { useIsNoticed } from "../../ui/overlays/useIsNoticed.ts";
import "./OptimizeRelaySettingsPrompt.css";

/**
 * The limit is inclusive: five relays of a kind are fine, six are too many.
 */
const MAX_RELAYS = 5;

/** Counts what the user has listed: for lists that are far too long others use the default relays. */
function hasTooManyRelays({ originalRelays }: RelayList): boolean {
  // Leaves out the relays that serve only the unwanted use, so those for both uses count on either
  // side. With 4 to read, 2 for both and 1 to write, count("write") is 6 and count("read") is 3,
  // which is too many.
  const count = (unwanted: "read" | "write") =>
    originalRelays.filter(({ scope }) => scope !== unwanted).length;
  return count("write") > MAX_RELAYS || count("read") > MAX_RELAYS;
}

const LOOK_AGAIN_MS = 1000;

/** From when nobody is writing and nothing else lies open: relay lists come late on slow lines. */
function useFreeMoment(isWanted: boolean): boolean {
  // Stays true once set. The prompt's own dialog must not count as something else that lies open,
  // or it would close itself.
  const [isFree, setIsFree] = useState(false);
  useLayoutEffect(() => {
    if (!isWanted || isFree) return;
    const look = () => {
      if (modalManager.modals.length === 0 && !isInField()) setIsFree(true);
    };
    // Looks at once, so that the prompt need not wait for the first tick when nothing is in the
    // way.
    look();
    // Asks again each second, because a field losing the focus or a modal closing does not by
    // itself render this component. The cleanup ends the timer once the moment is found or the
    // question is no longer wanted.
    const timer = setInterval(look, LOOK_AGAIN_MS);
    return () => clearInterval(timer);
  }, [isWanted, isFree]);
  // Resets during rendering, so the next list that is too long waits for a free moment of its own.
  if (isFree && !isWanted) setIsFree(false);
  return isWanted && isFree;
}

/** Offers the relay settings to a user whose relay list is so long that others hardly find the notes. */
export function OptimizeRelaySettingsPrompt() {
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  const { relayList } = useNostr();
  const { push } = useSecondaryPage();
  // The question comes again with another list, not when the same one is fetched once more.
  const [answeredList, setAnsweredList] = useState("");
  // Compared as text, since a list fetched again is a new object with the same content. Without a
  // relay list this is undefined, and the null check below keeps the question away.
  const list = JSON.stringify(relayList?.originalRelays);
  const isWanted =
    relayList !== null &&
    list !== answeredList &&
    hasTooManyRelays(relayList) &&
    !localStorageService.getDismissedTooManyRelaysAlert();
  const isOpen = useFreeMoment(isWanted);
  // Only component state: "Maybe Later" is forgotten when the prompt is mounted anew, unlike the
  // stored answer.
  const close = () => setAnsweredList(list);
  const { isNoticed, content } = useIsNoticed(list);

  function handleOptimize() {
    // Marks the list as answered before leaving, so the question does not lie over the settings
    // page it leads to.
    close();
    push(toRelaySettings("mailbox"));
  }
  function handleNeverAgain() {
    // Stored before close, whose state change brings the render that reads it. The stored value
    // alone would not render anything.
    localStorageService.setDismissedTooManyRelaysAlert(true);
    close();
  }

  const title = t("Optimize Relay Settings");
  const description = t(
    "Your current relay configuration may not be optimal. This could make it difficult for others to find your posts and may result in incomplete notifications.",
  );
  const optimize = <Button onClick={handleOptimize}>{t("Optimize Now")}</Button>;
  // Cannot be pressed until useIsNoticed reports it as noticed, as this answer is the one that
  // lasts.
  const never = (
    <Button
      ref={content}
      variant="link"
      className="relay-prompt-never"
      disabled={!isNoticed}
      onClick={handleNeverAgain}
    >
      {t("Don't remind me again")}
    </Button>
  );

  // The open state comes from isOpen alone, so only requests to close are heeded. Putting the
  // panel away without choosing a button thus counts as "Maybe Later", and so does the dialog's
  // cancel button, which has no handler of its own.
  return isSmallScreen ? (
    <Drawer open={isOpen} onOpenChange={(isAskedOpen) => !isAskedOpen && close()}>
      <DrawerContent title={title}>
        <div className="drawer-question">
          <OverlayHeader>
            <DrawerTitle>{title}</DrawerTitle>
            <DrawerDescription>{description}</DrawerDescription>
          </OverlayHeader>
          {optimize}
          <Button variant="outline" onClick={close}>
            {t("Maybe Later")}
          </Button>
          {never}
        </div>
      </DrawerContent>
    </Drawer>
  ) : (
    <AlertDialog open={isOpen} onOpenChange={(isAskedOpen) => !isAskedOpen && close()}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>{title}</AlertDialogTitle>
          <AlertDialogDescription>{description}</AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          {never}
          <AlertDialogCancel>{t("Maybe Later")}</AlertDialogCancel>
          {optimize}
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}
