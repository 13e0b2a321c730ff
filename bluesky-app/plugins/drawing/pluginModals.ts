import { html } from "lit-html";
import { Holds } from "../../core/utils.ts";
import { Modal, type ModalRenderContext } from "../../ui/modals/modal.ts";
import { mayPluginInterrupt, turnPluginAway } from "../pluginUses.ts";
import { isRecord } from "../readers.ts";
import { createPluginBar } from "./pluginBar.ts";
import type { PluginRenderer, RenderRoot } from "./pluginRenderer.ts";

type SheetRenderer = Pick<PluginRenderer, "createRoot" | "isEmptyNode">;
interface SheetName {
  pluginId: string;
  modalId: string | number;
}
export interface SheetContent extends SheetName {
  pluginRenderer: SheetRenderer;
  /** Element trees as the plugin sent them. */
  title: unknown;
  content: unknown;
}
export interface OpenSheetOptions extends SheetContent {
  pluginName?: string | undefined;
  /** The user has closed the sheet. */
  onDismiss?: () => void;
}

const CLOSED_BY_PLUGIN = Symbol("closed by plugin");
/** How long a plugin takes a sheet for open that the user never got to see */
const REFUSAL_MS = 500;
/** Each has to be closed by itself before anything else of the client can be reached. */
const MAX_OPEN_SHEETS = 3;

interface PluginModalOptions {
  pluginId: string;
  pluginName: string;
  element: Node;
}

class PluginModal extends Modal<PluginModalOptions, typeof CLOSED_BY_PLUGIN> {
  #bar: HTMLElement | null = null;

  override get className(): string {
    return "bottom-sheet text-modal plugin-modal";
  }
  override get attributes(): Record<string, string> {
    return { "data-plugin-id": this.options.pluginId, autofocus: "" };
  }
  override get scrollContainerSelector(): string {
    return ".plugin-modal-body";
  }
  override ignoreTouchTarget(touched: Element): boolean {
    return touched.closest("button, a, input, textarea, select, toggle-switch") !== null;
  }
  override render({ dismiss }: ModalRenderContext<PluginModalOptions, typeof CLOSED_BY_PLUGIN>): unknown {
    const { element, pluginName } = this.options;
    this.#bar ??= createPluginBar(pluginName, { onClose: () => void dismiss() });
    return html`${this.#bar}<div class="plugin-frame">${element}</div>`;
  }
}

interface Sheet {
  pluginId: string;
  modal: PluginModal;
  root: RenderRoot;
  /** Asked for while this one was on its way out. */
  nextOpen: OpenSheetOptions | null;
}

/** One for each plugin and modal id, until it has gone from the page. */
const sheets = new Map<string, Sheet>();
const heldSheets = new Map<string, OpenSheetOptions>();
/** The timers that tell plugins of sheets that were not shown */
const refusals = new Map<string, ReturnType<typeof setTimeout>>();
const holds = new Holds((isHeld) => {
  if (isHeld) return;
  const waiting = [...heldSheets.values()];
  heldSheets.clear();
  for (const options of waiting) showPluginModal(options);
});

const createKey = ({ pluginId, modalId }: SheetName): string => `${pluginId}:${modalId}`;

const div = (attrs: object, children: unknown[], styles = {}) => ({
  type: "element",
  tag: "div",
  attrs,
  styles,
  children,
});

function listContent(renderer: SheetRenderer, content: unknown): unknown[] {
  if (isRecord(content) && Array.isArray(content.children) && content.children.length > 0)
    return content.children;
  return renderer.isEmptyNode(content) ? [] : [content];
}

function buildModalTree(renderer: SheetRenderer, title: unknown, content: unknown): unknown {
  return div({ class: "modal-dialog-content" }, [
    renderer.isEmptyNode(title)
      ? div({}, [], { display: "none" })
      : div({ class: "modal-dialog-title" }, [title]),
    div({ class: "plugin-modal-body plugin-content sheet-scroll-region" }, listContent(renderer, content)),
  ]);
}

function forgetRefusal(key: string): void {
  clearTimeout(refusals.get(key));
  refusals.delete(key);
}

/**
 * A plugin opens no sheet twice, so one that it takes for open would stay away from a button pressed for it. It is told
 * a moment later, or a plugin that opens it again at every closing would never pause.
 */
function refuseSheet(key: string, onDismiss: OpenSheetOptions["onDismiss"]): void {
  const tell = () => {
    refusals.delete(key);
    onDismiss?.();
  };
  refusals.set(key, setTimeout(tell, REFUSAL_MS));
}

function countOpenSheets(ofPluginId: string): number {
  return [...sheets.values()].filter(({ pluginId, modal }) => pluginId === ofPluginId && !modal.closing)
    .length;
}

/** One that is open already keeps its content. After the user has closed one, the next has to be asked for. */
export function showPluginModal(options: OpenSheetOptions): void {
  const { pluginRenderer, pluginId, pluginName = pluginId, title, content, onDismiss } = options;
  const key = createKey(options);
  if (holds.isHeld) {
    heldSheets.set(key, options);
    return;
  }
  const current = sheets.get(key);
  if (current) {
    if (current.modal.closing) current.nextOpen = options;
    return;
  }
  forgetRefusal(key);
  const hasEnough = countOpenSheets(pluginId) >= MAX_OPEN_SHEETS;
  if (hasEnough || !mayPluginInterrupt(pluginId)) {
    const condition = hasEnough ? "another one has closed" : "the user does something with it";
    console.warn(`[plugins] "${pluginId}" may open a sheet once ${condition}`);
    refuseSheet(key, onDismiss);
    return;
  }
  const root = pluginRenderer.createRoot();
  const element = root.render(buildModalTree(pluginRenderer, title, content));
  const sheet: Sheet = {
    pluginId,
    modal: new PluginModal({ pluginId, pluginName, element }),
    root,
    nextOpen: null,
  };
  sheets.set(key, sheet);
  void sheet.modal.open().then((result) => {
    sheets.delete(key);
    if (result !== CLOSED_BY_PLUGIN) {
      turnPluginAway(pluginId);
      onDismiss?.();
    }
    if (sheet.nextOpen) showPluginModal(sheet.nextOpen);
  });
}

/** Draws into the sheet's own nodes, so that what is in use stays in use. */
export function updatePluginModal(update: SheetContent): void {
  const key = createKey(update);
  const held = heldSheets.get(key);
  if (held) heldSheets.set(key, { ...held, ...update });
  const sheet = sheets.get(key);
  if (!sheet) return;
  if (sheet.modal.closing) {
    // The one that follows shows the newest content.
    if (sheet.nextOpen) sheet.nextOpen = { ...sheet.nextOpen, ...update };
    return;
  }
  sheet.root.render(buildModalTree(update.pluginRenderer, update.title, update.content));
}

function closeSheet(key: string): void {
  heldSheets.delete(key);
  forgetRefusal(key);
  const sheet = sheets.get(key);
  if (!sheet) return;
  sheet.nextOpen = null;
  void sheet.modal.dismiss(CLOSED_BY_PLUGIN);
}

/** At the plugin's own wish, so it isn't told. */
export function hidePluginModal(sheet: SheetName): void {
  closeSheet(createKey(sheet));
}

/** The plugin has ended; its sheets would only hold dead buttons. */
export function hidePluginModals(endedPluginId: string): void {
  for (const [key, { pluginId }] of [...sheets, ...heldSheets]) {
    if (pluginId === endedPluginId) closeSheet(key);
  }
}

/**
 * Keeps new sheets back until the function that it returns is called: they would lie above a question that the user is
 * asked about their plugin.
 */
export const holdPluginModals = (): (() => void) => holds.take();
