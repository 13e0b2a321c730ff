import { WebHaptics } from "web-haptics";

let haptics: WebHaptics | undefined;

/** A short knock under the finger, where the device can. */
export function pulse(strength: "light" | "medium"): void {
  haptics ??= new WebHaptics();
  void haptics.trigger(strength).catch(() => {});
}
