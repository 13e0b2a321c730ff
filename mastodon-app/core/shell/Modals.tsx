import type { ComponentChildren } from "preact";
import { useEffect, useRef, useState } from "preact/hooks";
import { subscribe, useSnapshot } from "valtio";
import { navigate, useLocation } from "../kit/links/router.tsx";
import { focusDeck } from "../kit/sheets/focusDeck.ts";
import { lazySheet } from "../kit/sheets/lazySheet.tsx";
import { ModalSheet } from "../kit/sheets/ModalSheet.tsx";
import { watchSheets } from "../kit/sheets/sheetStack.ts";
import { useLoggedIn } from "../start/loggedIn.ts";
import { getSheet } from "../start/sheets.ts";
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

/** Sheets that only show something belong to the page that they were opened on. */
const VIEWS: Flag[] = ["showMediaModal", "showMediaAlt", "showEmbedModal", "showOpenLink", "showQrCodeModal"];

const clear = (flag: Flag) => Object.assign(states, { [flag]: false });

/** Closes what is open now, and not what has been opened in its place when a late answer comes. */
function closeThis(flag: Flag): () => void {
  const opened = states[flag];
  return () => {
    if (states[flag] === opened) clear(flag);
  };
}

subscribe(states, (changes) => {
  const flags = changes.filter(
    ([operation, path]) => operation === "set" && path.length === 1 && /^show/i.test(String(path[0])),
  );
  // Whichever sheet closes, the keyboard goes back to what was being read.
  if (flags.some(([, , value]) => !value)) focusDeck();
});
watchSheets(hideOutcome);

interface OpenSheetProps {
  flag: Flag;
  class?: string;
  children: ComponentChildren;
}

/** A sheet that Escape and a press beside it close. */
const OpenSheet = ({ flag, class: className, children }: OpenSheetProps) => (
  <ModalSheet class={className} onClose={() => clear(flag)}>
    {children}
  </ModalSheet>
);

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
    if (firstPath.current !== pathname) for (const flag of VIEWS) if (states[flag]) clear(flag);
    firstPath.current = pathname;
  }, [pathname]);

  // The requests hold what their senders gave, so they are taken as they are, not as copies that can't be changed.
  const { showAccount, showMediaModal, showGenericAccounts, showMediaAlt, showEmbedModal } = states;
  const { showReportModal, showQrCodeModal, showQrScannerModal, showOpenLink, showImportExportAccounts } =
    states;
  const [AccountSheet, OpenLinkSheet, DraftsSheet] = [
    getSheet("AccountSheet"),
    getSheet("OpenLinkSheet"),
    getSheet("DraftsSheet"),
  ];
  const [MediaModal, GenericAccountsSheet, MediaAltModal] = [
    getSheet("MediaModal"),
    getSheet("GenericAccountsSheet"),
    getSheet("MediaAltModal"),
  ];
  const [LinkEmbedModal, ReportModal, QrCodeModal] = [
    getSheet("LinkEmbedModal"),
    getSheet("ReportModal"),
    getSheet("QrCodeModal"),
  ];
  const [QrScannerModal, ImportExport] = [getSheet("QrScannerModal"), getSheet("ImportExportAccountsSheet")];
  const accountRequest =
    typeof showAccount === "object" && "account" in showAccount
      ? showAccount
      : { account: showAccount || "" };
  const altRequest = typeof showMediaAlt === "object" ? showMediaAlt : { alt: showMediaAlt || "" };

  // A person leads to a list of people, and that to the next person: each request is a sheet of its own, on top.
  return (
    <>
      {isLoggedIn && shown.showCompose && <Composer key={getComposerKey(states)} page={page} />}
      {shown.showSettings && (
        <OpenSheet flag="showSettings">
          <SettingsSheet onClose={closeThis("showSettings")} />
        </OpenSheet>
      )}
      {isLoggedIn && shown.showAccounts && (
        <OpenSheet flag="showAccounts">
          <AccountsSheet onClose={closeThis("showAccounts")} />
        </OpenSheet>
      )}
      {shown.showAccount && AccountSheet && (
        <OpenSheet key={showAccount} flag="showAccount">
          <AccountSheet {...accountRequest} onClose={closeThis("showAccount")} />
        </OpenSheet>
      )}
      {shown.showOpenLink && showOpenLink && OpenLinkSheet && (
        <OpenSheet flag="showOpenLink">
          <OpenLinkSheet {...showOpenLink} onClose={closeThis("showOpenLink")} />
        </OpenSheet>
      )}
      {isLoggedIn && shown.showDrafts && DraftsSheet && (
        <OpenSheet flag="showDrafts">
          <DraftsSheet onClose={closeThis("showDrafts")} />
        </OpenSheet>
      )}
      {shown.showMediaModal && showMediaModal && MediaModal && (
        <ModalSheet
          onClose={closeThis("showMediaModal")}
          onClick={({ target }) => {
            if (target instanceof Element && target.classList.contains("media")) clear("showMediaModal");
          }}
        >
          <MediaModal
            {...showMediaModal}
            index={showMediaModal.mediaIndex}
            onClose={closeThis("showMediaModal")}
          />
        </ModalSheet>
      )}
      {isLoggedIn && shown.showShortcutsSettings && (
        <OpenSheet flag="showShortcutsSettings">
          <ShortcutsSettings onClose={closeThis("showShortcutsSettings")} />
        </OpenSheet>
      )}
      {shown.showGenericAccounts && showGenericAccounts && GenericAccountsSheet && (
        <OpenSheet key={showGenericAccounts} flag="showGenericAccounts">
          <GenericAccountsSheet
            instance={showGenericAccounts.instance}
            excludeRelationshipAttrs={showGenericAccounts.excludeRelationshipAttrs}
            postID={showGenericAccounts.postID}
            blankCopy={showGenericAccounts.blankCopy}
            onClose={closeThis("showGenericAccounts")}
          />
        </OpenSheet>
      )}
      {shown.showMediaAlt && MediaAltModal && (
        <OpenSheet flag="showMediaAlt">
          <MediaAltModal {...altRequest} onClose={closeThis("showMediaAlt")} />
        </OpenSheet>
      )}
      {shown.showEmbedModal && showEmbedModal && LinkEmbedModal && (
        <OpenSheet flag="showEmbedModal" class="solid">
          <LinkEmbedModal {...showEmbedModal} onClose={closeThis("showEmbedModal")} />
        </OpenSheet>
      )}
      {isLoggedIn && shown.showReportModal && showReportModal && ReportModal && (
        <OpenSheet flag="showReportModal">
          <ReportModal {...showReportModal} onClose={closeThis("showReportModal")} />
        </OpenSheet>
      )}
      {shown.showQrCodeModal && showQrCodeModal && QrCodeModal && (
        <OpenSheet flag="showQrCodeModal" class="solid">
          <QrCodeModal {...showQrCodeModal} onClose={closeThis("showQrCodeModal")} />
        </OpenSheet>
      )}
      {shown.showQrScannerModal && showQrScannerModal && QrScannerModal && (
        <OpenSheet flag="showQrScannerModal" class="solid">
          <QrScannerModal
            checkValidity={showQrScannerModal.checkValidity}
            actionableText={showQrScannerModal.actionableText}
            onClose={(result) => {
              showQrScannerModal.onClose?.(result);
              clear("showQrScannerModal");
            }}
          />
        </OpenSheet>
      )}
      {isLoggedIn && shown.showImportExportAccounts && ImportExport && (
        <OpenSheet flag="showImportExportAccounts">
          <ImportExport
            exportDisabled={
              typeof showImportExportAccounts === "object" && Boolean(showImportExportAccounts.exportDisabled)
            }
            onClose={closeThis("showImportExportAccounts")}
          />
        </OpenSheet>
      )}
    </>
  );
}
