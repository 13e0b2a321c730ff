/*
 * Shows the icons and the styled controls on one page: buttons, fields, choices, and the waiting,
 * empty and failed states. The icon list is built from the registry, so a new entry appears here
 * without an edit, while the other samples are written out by hand. Looks come from class names
 * and native attributes such as disabled, checked and aria-selected, so the markup here shows
 * which combinations the styles have to serve.
 */
import { ICONS, type IconName } from "../icons/ICONS.ts";
import { Icon } from "../icons/Icon.tsx";
import { Loader } from "../Loader.tsx";
import { Sample } from "./Sample.tsx";

/**
 * Object.keys yields plain strings, and this guard narrows them to registry names without a cast.
 * It accepts own properties only, so an inherited name such as "toString" is refused.
 */
const isIconName = (name: string): name is IconName => Object.hasOwn(ICONS, name);

/**
 * Keeps no state and attaches no handlers, so a press on a tab selects nothing: the tab at
 * position 1, "Original", stays the selected one. The tab counts come from shifting 214 right by
 * the position, which halves and rounds down: 214, 107, 53, 26, 13, 6, 3. That gives labels with
 * three, two and one digits. The theme radios share one name, which makes the browser treat them
 * as a single group.
 */
export function ControlSamples() {
  // Each icon requests its own drawing when it is mounted, so the first sample loads the whole
  // registry. Its icons get no alt and count as decoration, since the name stands beside them;
  // buttons that hold nothing but an icon pass alt, which is their only accessible name. In the
  // row of sizes, "as const" keeps the literal types; widened to string they would not fit the
  // size prop.
  return (
    <>
      <Sample title="Icons" isWide>
        <ul class="kit-icons">
          {Object.keys(ICONS)
            .filter(isIconName)
            .map((name) => (
              <li key={name}>
                <Icon icon={name} size="xl" />
                <small>{name}</small>
              </li>
            ))}
        </ul>
        <p class="kit-row">
          {(["xs", "s", "m", "l", "xl", "xxl"] as const).map((size) => (
            <Icon key={size} icon="heart" size={size} alt={size} />
          ))}
        </p>
      </Sample>
      <Sample title="Buttons">
        <p class="kit-row">
          <button type="button" class="btn primary">
            Post
          </button>
          <button type="button" class="btn">
            <Icon icon="eye-close" size="l" /> Show content
          </button>
          <button type="button" class="btn plain">
            Help
          </button>
          <button type="button" class="btn danger">
            Delete…
          </button>
          <button type="button" class="btn small">
            Small
          </button>
          <button type="button" class="btn primary" disabled>
            Not now
          </button>
        </p>
        <p class="kit-row">
          <button type="button" class="icon-btn">
            <Icon icon="menu" size="l" alt="Menu" />
          </button>
          <button type="button" class="icon-btn new">
            <Icon icon="notification" size="l" alt="Notifications" />
          </button>
          <button type="button" class="icon-btn" disabled>
            <Icon icon="poll" size="l" alt="Add poll" />
          </button>
          <button type="button" class="btn">
            Ein Knopf mit einer sehr langen Beschriftung, die umbrechen muss
          </button>
        </p>
      </Sample>
      <Sample title="Fields">
        <label class="kit-field">
          Server
          <input placeholder="lantern.example" />
        </label>
        <label class="kit-field">
          Default visibility
          <select>
            <option>Public</option>
          </select>
        </label>
        <textarea rows={3} aria-label="Description" placeholder="Image description" />
        <p class="kit-row">
          <label>
            <input type="checkbox" checked /> Multiple choice
          </label>
          <label>
            <input type="radio" /> Cushion moss
          </label>
          <input class="switch" type="checkbox" aria-label="On" checked />
          <input class="switch" type="checkbox" aria-label="Off" />
        </p>
      </Sample>
      <Sample title="Choices">
        <fieldset class="tabs">
          {["Light", "Dark", "Auto"].map((name) => (
            <label key={name}>
              <input type="radio" name="kit-theme" checked={name === "Auto"} />
              {name}
            </label>
          ))}
        </fieldset>
        <div class="tabs" role="tablist">
          {["All", "Original", "Replies", "Quotes", "Boosts", "Followed tags", "Groups"].map(
            (name, position) => (
              <button key={name} type="button" role="tab" aria-selected={position === 1}>
                {name} <small>{214 >> position}</small>
              </button>
            ),
          )}
        </div>
        <p class="kit-row">
          <span class="tag">Follows you</span>
          <span class="tag danger">Blocked</span>
          <span>
            Press <kbd>g</kbd> then <kbd>h</kbd>
          </span>
          <a class="text-link" href="#/_kit">
            What’s new
          </a>
        </p>
      </Sample>
      <Sample title="Waiting, empty, failed">
        <Loader abrupt />
        <div class="state">
          <p>Nothing yet.</p>
        </div>
        <div class="state">
          <Icon icon="alert" size="l" />
          <p>Unable to load posts.</p>
          <button type="button" class="btn">
            Try again
          </button>
        </div>
      </Sample>
    </>
  );
}
