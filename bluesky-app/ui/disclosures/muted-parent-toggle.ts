import { OneWayDisclosure } from "./one-way-disclosure.ts";

/** Covers a post that stands only as the parent of another and that the user muted or hid. */
export class MutedParentToggle extends OneWayDisclosure {
  protected override readonly blockClass = "muted-parent-toggle";
  protected override readonly switchText = "Show";
  protected override label = "Muted parent";

  protected override readAttributes(): void {
    this.label = this.getAttribute("label") ?? this.label;
  }
}
MutedParentToggle.register();
