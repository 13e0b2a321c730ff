import {
  ButtonComponent,
  DropdownComponent,
  TextAreaComponent,
  TextComponent,
  ToggleComponent,
} from "./formComponents.ts";
import type { Plugin } from "./plugin.ts";
import { hostCall } from "./runtime.ts";
import { VirtualEl } from "./virtualEl.ts";

/** The plugin's page in the client's settings. */
export class PluginSettingTab {
  plugin: Plugin;
  /** New and empty before every `display`. */
  containerEl = new VirtualEl("div");
  name: string | null = null;

  constructor(plugin: Plugin) {
    this.plugin = plugin;
  }

  /** To be called before the tab is added. */
  setName(name: string): this {
    this.name = name;
    return this;
  }

  /** Builds the whole page in `containerEl`; what is added after a wait comes too late. */
  display(): void {}

  /** Has the page drawn again; with `reset` the old one is dropped, fields included. */
  refresh({ reset = false }: { reset?: boolean } = {}): Promise<void> {
    return hostCall("refreshSettingTab", { reset });
  }
}

/** One row of a settings page: what it is about, and its controls. */
export class Setting {
  readonly settingEl: VirtualEl;
  readonly infoEl: VirtualEl;
  readonly nameEl: VirtualEl;
  readonly descEl: VirtualEl;
  readonly controlEl: VirtualEl;

  constructor(containerEl: VirtualEl) {
    this.settingEl = containerEl.createDiv({ cls: "setting-item" });
    this.infoEl = this.settingEl.createDiv({ cls: "setting-item-info" });
    this.nameEl = this.infoEl.createEl("h2", { cls: "setting-item-name" });
    this.descEl = this.infoEl.createEl("p", { cls: "setting-item-desc" });
    this.controlEl = this.settingEl.createDiv({ cls: "setting-item-control" });
  }

  setName(text: string): this {
    this.nameEl.setText(text);
    return this;
  }

  setDesc(text: string): this {
    this.descEl.setText(text);
    return this;
  }

  addText(build: (text: TextComponent) => void): this {
    build(new TextComponent(this.controlEl));
    return this;
  }

  addTextArea(build: (textArea: TextAreaComponent) => void): this {
    build(new TextAreaComponent(this.controlEl));
    return this;
  }

  addToggle(build: (toggle: ToggleComponent) => void): this {
    build(new ToggleComponent(this.controlEl));
    return this;
  }

  addDropdown(build: (dropdown: DropdownComponent) => void): this {
    build(new DropdownComponent(this.controlEl));
    return this;
  }

  addButton(build: (button: ButtonComponent) => void): this {
    build(new ButtonComponent(this.controlEl));
    return this;
  }
}
