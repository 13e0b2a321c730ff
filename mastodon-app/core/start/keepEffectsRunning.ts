import { options } from "preact";

/** A hidden page has no frames. */
const LONGEST_WAIT_MS = 35;

function runAfterFrame(run: () => void): void {
  const finish = () => {
    clearTimeout(timer);
    cancelAnimationFrame(frame);
    setTimeout(run);
  };
  const timer = setTimeout(finish, LONGEST_WAIT_MS);
  const frame = requestAnimationFrame(finish);
}

/**
 * The kit runs the effects of all components in one go. When one of them fails and no boundary lies around it, those behind it
 * and all later ones would never run: no list would load any more, no sheet would get its content.
 */
export function keepEffectsRunning(): void {
  options.requestAnimationFrame = (runEffects) => {
    const run = () => {
      try {
        runEffects();
      } catch (error) {
        setTimeout(() => {
          throw error;
        });
        // The one that has failed is no longer among them.
        run();
      }
    };
    runAfterFrame(run);
  };
}
