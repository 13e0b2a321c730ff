import type { PluginMenuItem } from "../../ui/drawing/collaborators.ts";
import type { PluginHandler, RunningPlugin } from "../pluginHandler.ts";
import { recordPluginUse } from "../pluginUses.ts";
import type { ComposerStart } from "../protocol.ts";
import { isRecord, readHandlerId, readOptionalText, readText } from "../readers.ts";
import { createIconElement, type GetRenderer } from "./contributions.ts";

/** A menu opens when all plugins have answered. */
const MENU_LIMIT_MS = 2000;
const COMPOSER_LIMIT_MS = 3000;
/** More would keep the menu, and the client's own entries with it, from opening. */
const MAX_MENU_ITEMS = 100;

/** The text that the composer starts with. */
export interface ComposerText {
  text: string;
  cursor: number | null;
}

/** Tells plugins that a menu or the composer opens, and gathers what they add to it. */
export class PluginEvents {
  readonly #listeners: ReadonlyMap<string, ReadonlyMap<string, PluginHandler>>;
  readonly #getRenderer: GetRenderer;
  readonly #isRunning: (plugin: RunningPlugin) => boolean;

  constructor({
    listeners,
    getRenderer,
    isRunning,
  }: {
    listeners: ReadonlyMap<string, ReadonlyMap<string, PluginHandler>>;
    getRenderer: GetRenderer;
    isRunning: (plugin: RunningPlugin) => boolean;
  }) {
    this.#listeners = listeners;
    this.#getRenderer = getRenderer;
    this.#isRunning = isRunning;
  }

  /** What each plugin's answer gives, in the order of the listeners; a plugin that fails gives null. */
  #ask<Result>(
    event: string,
    { args, limitMs }: { args: unknown[]; limitMs: number },
    read: (answer: unknown, plugin: RunningPlugin) => Result,
  ): Promise<(Result | null)[]> {
    const listeners = [...(this.#listeners.get(event)?.values() ?? [])];
    return Promise.all(
      listeners.map(async (listener) => {
        try {
          return read(await listener.callWithin(limitMs, ...args), listener.plugin);
        } catch (error) {
          console.error(`Plugin ${listener.pluginId} ${event} handler failed:`, error);
          return null;
        }
      }),
    );
  }

  async getMenuItems(
    event: "post-context-menu" | "profile-context-menu",
    target: unknown,
    meta?: unknown,
  ): Promise<PluginMenuItem[]> {
    const args = meta === undefined ? [target] : [target, meta];
    const answers = await this.#ask(event, { args, limitMs: MENU_LIMIT_MS }, (answer, plugin) => {
      if (answer === null || answer === undefined) return [];
      if (!Array.isArray(answer)) throw new Error("The answer is not a list");
      return answer
        .slice(0, MAX_MENU_ITEMS)
        .filter(isRecord)
        .map((item) => this.#createMenuItem(item, { plugin, target }));
    });
    return answers.flatMap((items) => items ?? []);
  }

  #createMenuItem(
    item: Record<string, unknown>,
    { plugin, target }: { plugin: RunningPlugin; target: unknown },
  ): PluginMenuItem {
    const { pluginId } = plugin;
    return {
      pluginId,
      title: readOptionalText(item.title) ?? "",
      iconElement: createIconElement(item.icon, { pluginId, getRenderer: this.#getRenderer }),
      invoke: async () => {
        // In a plugin that was started again meanwhile the number would stand for another function.
        if (!this.#isRunning(plugin)) return;
        recordPluginUse(pluginId);
        try {
          await plugin.call(readHandlerId(item.handlerId), target);
        } catch (error) {
          console.error(`Plugin ${pluginId} menu item failed:`, error);
        }
      },
    };
  }

  /** Null when no plugin has anything to say. */
  async getComposerText(start: ComposerStart): Promise<ComposerText | null> {
    const answers = await this.#ask(
      "post-composer-open",
      { args: [start], limitMs: COMPOSER_LIMIT_MS },
      readComposerAnswer,
    );
    let text = "";
    let cursor: number | null = null;
    let isTouched = false;
    for (const answer of answers) {
      for (const change of answer?.changes ?? []) {
        text = change(text);
        isTouched = true;
      }
      if (answer?.cursor === null || answer?.cursor === undefined) continue;
      cursor = answer.cursor;
      isTouched = true;
    }
    return isTouched ? { text, cursor } : null;
  }
}

type TextChange = (text: string) => string;

function readTextChange(entry: unknown): TextChange | null {
  if (!isRecord(entry)) return null;
  const added = readText(entry.text ?? "");
  switch (entry.op) {
    case "set":
      return () => added;
    case "append":
      return (text) => text + added;
    case "prepend":
      return (text) => added + text;
    default:
      return null;
  }
}

function readComposerAnswer(answer: unknown): { changes: TextChange[]; cursor: number | null } | null {
  if (answer === null || answer === undefined) return null;
  if (!isRecord(answer)) throw new Error("The answer is not an object");
  const { ops = [], cursor } = answer;
  if (!Array.isArray(ops ?? [])) throw new Error("`ops` is not a list");
  return {
    changes: ((ops ?? []) as unknown[]).flatMap((entry) => readTextChange(entry) ?? []),
    cursor: typeof cursor === "number" ? cursor : null,
  };
}
