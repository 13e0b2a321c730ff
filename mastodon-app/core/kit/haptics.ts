import type { WebHaptics } from "web-haptics";
import { afterFirstPosts } from "../util/firstPosts.ts";

let loading: Promise<WebHaptics> | undefined;

const load = () =>
  (loading ??= import("web-haptics").then((kit) => {
    haptics = new kit.WebHaptics();
    return haptics;
  }));
let haptics: WebHaptics | undefined;

// Some devices knock only while the press is being handled.
void afterFirstPosts()
  .then(load)
  .catch(() => {});

/** A short knock under the finger, where the device can. */
export function pulse(strength: "light" | "medium"): void {
  void (haptics ? haptics.trigger(strength) : load().then((kit) => kit.trigger(strength))).catch(() => {});
}
