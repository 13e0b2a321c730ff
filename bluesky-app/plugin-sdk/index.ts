/** What plugins get by `require("@tavrel/tavrel-plugin")`. They rely on every name here and on those of all members. */

export { SimpleUUID } from "../core/utils/identifiers.ts";
export { App, PluginData } from "./app.ts";
export { BinaryCache } from "./binaryCache.ts";
export { Composer } from "./composer.ts";
export { FlattenedTokens, flattenForScan } from "./flattenedTokens.ts";
export {
  ButtonComponent,
  DropdownComponent,
  TextAreaComponent,
  TextComponent,
  ToggleComponent,
} from "./formComponents.ts";
export {
  BlobImageComponent,
  IconComponent,
  PostsFeedComponent,
  ProfilesListComponent,
} from "./hostComponents.ts";
export { Menu, MenuItem } from "./menu.ts";
export { Modal } from "./modal.ts";
export { fetch, getUserGrantedFetchOrigins, PluginResponse, requestFetchPermission } from "./network.ts";
export { Notice } from "./notice.ts";
export { Plugin } from "./plugin.ts";
export { PluginSettingTab, Setting } from "./settings.ts";
export { StyleSnippet } from "./styleSnippet.ts";
export { VirtualEl, VirtualText } from "./virtualEl.ts";
