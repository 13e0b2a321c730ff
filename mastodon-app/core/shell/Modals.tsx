import { type ComponentChildren, createElement } from "preact";
import { useEffect, useRef, useState } from "preact/hooks";
import { subscribe, useSnapshot } from "valtio";
import { navigate, useLocation } from "../kit/links/router.tsx";
import { focusDeck } from "../kit/sheets/focusDeck.ts";
import { lazySheet } from "../kit/sheets/lazySheet.tsx";
import { ModalSheet, type ModalSheetProps } from "../kit/sheets/ModalSheet.tsx";
import { watchSheets } from "../kit/sheets/sheetStack.ts";
import { useLoggedIn } from "../start/loggedIn.ts";
import { getSheet, type SheetProps } from "../start/sheets.ts";
import { closeComposer, type States, states } from "../state/states.ts";
import { wait } from "../util/wait.ts";
import { hideOutcome, type Page, tellOutcome } from "./composeOutcome.ts";
import { LazyCompose, preloadCompose } from "./LazyCompose.tsx";

const PRELOAD_DELAY_MS = 1000;

/** Nobody needs these before the first posts; they come right after them, so that they are there without a network. */
const loadAccounts = async () => (await import("../accounts/AccountsSheet.tsx")).AccountsSheet;
const loadSettings = async () => (await import("../settings/SettingsSheet.tsx")).SettingsSheet;
const loadShortcuts = async () => (await import("./shortcuts/ShortcutsSettings.tsx")).ShortcutsSettings;
const AccountsSheet = lazySheet(loadAccounts);
const SettingsSheet = lazySheet(loadSettings);
const ShortcutsSettings = lazySheet(loadShortcuts);

type Flag = Extract<keyof States, `show${string}`>;

/** Closes what is open now, and not what has been opened in its place when a late answer comes. */
function closeThis(flag: Flag): () => void {
  const opened = states[flag];
  return () => {
    if (states[flag] === opened) Object.assign(states, { [flag]: false });
  };
}

/** Sheets that other parts of the client bring. */
const given =
  <Name extends keyof SheetProps>(name: Name) =>
  (props: SheetProps[Name]) => {
    const Sheet = getSheet(name);
    return Sheet ? createElement(Sheet, props) : null;
  };
const AccountSheet = given("AccountSheet");
const DraftsSheet = given("DraftsSheet");
const GenericAccountsSheet = given("GenericAccountsSheet");
const ImportExportAccountsSheet = given("ImportExportAccountsSheet");
const LinkEmbedModal = given("LinkEmbedModal");
const MediaAltModal = given("MediaAltModal");
const MediaModal = given("MediaModal");
const OpenLinkSheet = given("OpenLinkSheet");
const QrCodeModal = given("QrCodeModal");
const QrScannerModal = given("QrScannerModal");
const ReportModal = given("ReportModal");

interface SheetRow extends Pick<ModalSheetProps, "class" | "onClick"> {
  /** Takes the request as its sender gave it, not a copy that can't be changed. */
  draw: (states: States, onClose: () => void) => ComponentChildren;
  /** Only for who is logged in */
  isPersonal?: boolean;
  /** It only shows something, and belongs to the page that it was opened on. */
  isView?: boolean;
  /** A person leads to a list of people, and that to the next person: each request is a sheet of its own, on top. */
  isStacked?: boolean;
}

/** By the flag that opens it. */
const SHEETS: Partial<Record<Flag, SheetRow>> = {
  showSettings: { draw: (_, onClose) => <SettingsSheet onClose={onClose} /> },
  showAccounts: { isPersonal: true, draw: (_, onClose) => <AccountsSheet onClose={onClose} /> },
  showAccount: {
    isStacked: true,
    draw({ showAccount: shown }, onClose) {
      const request = typeof shown === "object" && "account" in shown ? shown : { account: shown || "" };
      return <AccountSheet {...request} onClose={onClose} />;
    },
  },
  showOpenLink: {
    isView: true,
    draw: ({ showOpenLink: link }, onClose) => link && <OpenLinkSheet {...link} onClose={onClose} />,
  },
  showDrafts: { isPersonal: true, draw: (_, onClose) => <DraftsSheet onClose={onClose} /> },
  showMediaModal: {
    isView: true,
    onClick({ target }) {
      if (target instanceof Element && target.classList.contains("media")) states.showMediaModal = false;
    },
    draw: ({ showMediaModal: media }, onClose) =>
      media && <MediaModal {...media} index={media.mediaIndex} onClose={onClose} />,
  },
  showShortcutsSettings: { isPersonal: true, draw: (_, onClose) => <ShortcutsSettings onClose={onClose} /> },
  showGenericAccounts: {
    isStacked: true,
    draw: ({ showGenericAccounts: list }, onClose) =>
      list && <GenericAccountsSheet {...list} onClose={onClose} />,
  },
  showMediaAlt: {
    isView: true,
    draw: ({ showMediaAlt: alt }, onClose) =>
      alt && <MediaAltModal {...(typeof alt === "object" ? alt : { alt })} onClose={onClose} />,
  },
  showEmbedModal: {
    isView: true,
    class: "solid",
    draw: ({ showEmbedModal: embed }, onClose) => embed && <LinkEmbedModal {...embed} onClose={onClose} />,
  },
  showReportModal: {
    isPersonal: true,
    draw: ({ showReportModal: subject }, onClose) =>
      subject && <ReportModal {...subject} onClose={onClose} />,
  },
  showQrCodeModal: {
    isView: true,
    class: "solid",
    draw: ({ showQrCodeModal: code }, onClose) => code && <QrCodeModal {...code} onClose={onClose} />,
  },
  showQrScannerModal: {
    class: "solid",
    draw({ showQrScannerModal: request }, onClose) {
      if (!request) return null;
      const finish = (result?: { text?: string }) => {
        request.onClose?.(result);
        onClose();
      };
      return <QrScannerModal {...request} onClose={finish} />;
    },
  },
  showImportExportAccounts: {
    isPersonal: true,
    draw({ showImportExportAccounts: request }, onClose) {
      const exportDisabled = typeof request === "object" && Boolean(request.exportDisabled);
      return <ImportExportAccountsSheet exportDisabled={exportDisabled} onClose={onClose} />;
    },
  },
};
const ROWS = Object.entries(SHEETS) as [Flag, SheetRow][];

subscribe(states, (changes) => {
  const flags = changes.filter(
    ([operation, path]) => operation === "set" && path.length === 1 && /^show/i.test(String(path[0])),
  );
  // Whichever sheet closes, the keyboard goes back to what was being read.
  if (flags.some(([, , value]) => !value)) focusDeck();
});
watchSheets(hideOutcome);

/** Another draft is another composer, whatever becomes of the one that was open. */
function getComposerKey({ showCompose }: States): string {
  const request = typeof showCompose === "object" ? showCompose : globalThis.__COMPOSE__;
  return request?.draftStatus?.uid ?? "";
}

function Composer({ page }: { page: Page }) {
  const { composerState } = useSnapshot(states);
  const isShown = useRef(true);
  useEffect(
    () => () => {
      isShown.current = false;
    },
    [],
  );
  // Taken once: what the composer started from must not change under what is being written.
  const [request] = useState(() => {
    const flag = states.showCompose === true || !states.showCompose ? {} : states.showCompose;
    const handedOver = globalThis.__COMPOSE__ ?? {};
    return {
      replyToStatus: (states.showCompose === true ? handedOver : flag).replyToStatus ?? null,
      replyMode: flag.replyMode ?? handedOver.replyMode ?? "all",
      editStatus: flag.editStatus ?? handedOver.editStatus ?? null,
      isResumed: flag.isResumed,
      draftStatus: flag.draftStatus ?? handedOver.draftStatus ?? null,
      quoteStatus: flag.quoteStatus ?? handedOver.quoteStatus ?? null,
      sharedData: globalThis.__SHARED_DATA__ ?? null,
    };
  });
  return (
    <ModalSheet class={composerState.minimized ? "solid min" : "solid"} minimized={composerState.minimized}>
      <LazyCompose
        {...request}
        onClose={(result) => {
          // A post can also go out after its composer has closed; the one that is open by then isn't meant.
          if (isShown.current) closeComposer();
          isShown.current = false;
          tellOutcome(result, page);
        }}
      />
    </ModalSheet>
  );
}

/** Draws each sheet whose flag in `states` is set; the one that was opened last lies on top. */
export function Modals() {
  const isLoggedIn = useLoggedIn();
  const shown = useSnapshot(states);
  const here = useLocation();
  const location = useRef(here);
  location.current = here;
  const { pathname } = here;
  const page = { navigate, getLocation: () => ({ ...location.current }) };

  useEffect(() => {
    void wait(PRELOAD_DELAY_MS).then(() => {
      preloadCompose();
      // What can't be fetched now is fetched when it is opened.
      for (const load of [loadAccounts, loadSettings, loadShortcuts]) load().catch(() => {});
    });
  }, []);
  const firstPath = useRef(pathname);
  useEffect(() => {
    if (firstPath.current !== pathname)
      for (const [flag, { isView }] of ROWS) if (isView && states[flag]) closeThis(flag)();
    firstPath.current = pathname;
  }, [pathname]);

  return (
    <>
      {isLoggedIn && shown.showCompose && <Composer key={getComposerKey(states)} page={page} />}
      {ROWS.map(([flag, { draw, isPersonal, isStacked, class: className, onClick }]) => {
        if (!shown[flag] || (isPersonal && !isLoggedIn)) return null;
        const onClose = closeThis(flag);
        return (
          <ModalSheet
            key={isStacked ? states[flag] : flag}
            class={className}
            onClick={onClick}
            onClose={onClose}
          >
            {draw(states, onClose)}
          </ModalSheet>
        );
      })}
    </>
  );
}
