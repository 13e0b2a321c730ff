import { Component } from "../drawing/component.ts";

/** Items that belong together; the style sheet draws them as one. */
export class ContextMenuItemGroup extends Component {}
ContextMenuItemGroup.register();
