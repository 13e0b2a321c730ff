import { useEffect } from "preact/hooks";
import { GuardedRow } from "../kit/GuardedRow.tsx";
import { focusDeck } from "../kit/sheets/focusDeck.ts";
import { BackgroundService } from "../notifications/BackgroundService.tsx";
import { releaseEarlyKeys } from "../start/earlyKeys.ts";
import { useLoggedIn } from "../start/loggedIn.ts";
import { getScreen } from "../start/screens.ts";
import { ComposeButton } from "./ComposeButton.tsx";
import { KeyboardShortcutsHelp } from "./KeyboardShortcutsHelp.tsx";
import { Modals } from "./Modals.tsx";
import { GKeyShortcuts } from "./navigation/GKeyShortcuts.tsx";
import { SearchCommand } from "./search/SearchCommand.tsx";
import { Shortcuts } from "./shortcuts/Shortcuts.tsx";

/** What lies over all pages or works beside them. Nobody needs it before there is something to read. */
export function Surroundings() {
  const isLoggedIn = useLoggedIn();
  const RoutedNotificationHandler = getScreen("RoutedNotificationHandler");
  useEffect(releaseEarlyKeys, []);
  const parts = [
    isLoggedIn && <ComposeButton />,
    isLoggedIn && <Shortcuts />,
    <Modals />,
    isLoggedIn && RoutedNotificationHandler && <RoutedNotificationHandler />,
    <BackgroundService />,
    isLoggedIn && <GKeyShortcuts />,
    <SearchCommand onClose={focusDeck} />,
    <KeyboardShortcutsHelp />,
  ];
  return (
    <>
      {parts.map((part, place) => (
        <GuardedRow key={place}>{() => part}</GuardedRow>
      ))}
    </>
  );
}
