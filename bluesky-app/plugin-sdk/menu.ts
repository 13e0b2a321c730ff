import { noop } from "../core/utils/device.ts";
import type { SerializedMenuItem } from "../plugins/protocol.ts";
import { addHandler, type Handler } from "./runtime.ts";
import { type PluginIcon, serializeIcon } from "./virtualEl.ts";

/** An entry that the plugin adds to the menu of a post or a profile. */
export class MenuItem {
  title = "";
  icon: PluginIcon | null = null;
  #callback: Handler = noop;

  setTitle(title: string): this {
    this.title = title;
    return this;
  }

  /** The name of one of the client's icons, or an element to draw. */
  setIcon(icon: PluginIcon): this {
    this.icon = icon;
    return this;
  }

  /** The callback receives the post or profile that the menu belongs to. */
  onClick(callback: Handler): this {
    this.#callback = callback;
    return this;
  }

  _serialize(): SerializedMenuItem {
    return { title: this.title, icon: serializeIcon(this.icon), handlerId: addHandler(this.#callback) };
  }
}

export class Menu {
  readonly items: MenuItem[] = [];

  addItem(build: (item: MenuItem) => void): this {
    const item = new MenuItem();
    build(item);
    this.items.push(item);
    return this;
  }

  _serialize(): SerializedMenuItem[] {
    return this.items.map((item) => item._serialize());
  }
}
