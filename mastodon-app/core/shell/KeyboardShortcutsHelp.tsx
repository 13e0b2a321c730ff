import type { ComponentChildren } from "preact";
import { useHotkeys } from "react-hotkeys-hook";
import { useSnapshot } from "valtio";
import { RichText } from "../i18n/RichText.tsx";
import { t } from "../i18n/t.ts";
import { KeySequence } from "../kit/KeySequence.tsx";
import { ModalSheet } from "../kit/sheets/ModalSheet.tsx";
import { Sheet } from "../kit/sheets/Sheet.tsx";
import { states } from "../state/states.ts";
import "./KeyboardShortcutsHelp.css";

interface Row {
  action: ComponentChildren;
  keys: ComponentChildren;
  isDimmed?: boolean;
}

const Shift = ({ letter }: { letter: string }) => (
  <RichText
    text="<0>Shift</0> + <1>{0}</1>"
    values={[letter]}
    components={[<kbd key="0" />, <kbd key="1" />]}
  />
);
const key = (name: string) => <kbd>{name}</kbd>;

function listRows(): Row[] {
  return [
    { action: t("Keyboard shortcuts help"), keys: key("?") },
    { action: t("Next post"), keys: key("j") },
    { action: t("Previous post"), keys: key("k") },
    { action: t("Skip carousel to next post"), keys: <Shift letter="j" /> },
    { action: t("Skip carousel to previous post"), keys: <Shift letter="k" /> },
    { action: t("Load new posts"), keys: key(".") },
    { action: t("Open post details"), keys: key("Enter") },
    { action: t("Open media or post details"), keys: key("o") },
    {
      action: (
        <RichText
          text="Expand content warning or<0/>toggle expanded/collapsed thread"
          components={[<br key="0" />]}
        />
      ),
      keys: key("x"),
    },
    {
      action: t("Close post or dialogs"),
      keys: (
        <RichText text="<0>Esc</0> or <1>Backspace</1>" components={[<kbd key="0" />, <kbd key="1" />]} />
      ),
    },
    {
      action: t("Focus column in multi-column mode"),
      keys: <RichText text="<0>1</0> to <1>9</1>" components={[<kbd key="0" />, <kbd key="1" />]} />,
    },
    { action: t("Focus next column in multi-column mode"), keys: key("]") },
    { action: t("Focus previous column in multi-column mode"), keys: key("[") },
    { action: t("Compose new post"), keys: key("c") },
    { action: t("Compose new post (new window)"), keys: <Shift letter="c" />, isDimmed: true },
    {
      action: t("Send post"),
      keys: (
        <RichText
          text="<0>Ctrl</0> + <1>Enter</1> or <2>⌘</2> + <3>Enter</3>"
          components={[<kbd key="0" />, <kbd key="1" />, <kbd key="2" />, <kbd key="3" />]}
        />
      ),
    },
    { action: t("Search"), keys: key("/") },
    { action: t("Reply"), keys: key("r") },
    { action: t("Reply (new window)"), keys: <Shift letter="r" />, isDimmed: true },
    {
      action: t("Like (favourite)"),
      keys: <RichText text="<0>l</0> or <1>f</1>" components={[<kbd key="0" />, <kbd key="1" />]} />,
    },
    { action: t("Boost"), keys: <Shift letter="b" /> },
    { action: t("Quote"), keys: key("q") },
    { action: t("Bookmark"), keys: key("d") },
    {
      action: t("Toggle Cloak mode"),
      keys: (
        <RichText
          text="<0>Shift</0> + <1>Alt</1> + <2>k</2>"
          components={[<kbd key="0" />, <kbd key="1" />, <kbd key="2" />]}
        />
      ),
    },
    { action: t("Go to Home"), keys: <KeySequence key1="g" key2="h" /> },
    { action: t("Go to Notifications"), keys: <KeySequence key1="g" key2="n" /> },
    { action: t("Go to Settings"), keys: <KeySequence key1="g" key2="s" /> },
    { action: t("Go to Profile"), keys: <KeySequence key1="g" key2="p" /> },
    { action: t("Go to Bookmarks"), keys: <KeySequence key1="g" key2="b" /> },
  ];
}

const close = () => {
  states.showKeyboardShortcutsHelp = false;
};

/** The sheet with all keys. "?" opens it from anywhere but the catch-up, which has keys of its own. */
export function KeyboardShortcutsHelp() {
  const { showKeyboardShortcutsHelp: isOpen } = useSnapshot(states);

  useHotkeys("*", ({ key: pressed, metaKey, ctrlKey, altKey }) => {
    if (pressed !== "?" || metaKey || ctrlKey || altKey || /\/catchup/i.test(location.hash)) return;
    states.showKeyboardShortcutsHelp = true;
  });

  if (!isOpen) return null;
  return (
    <ModalSheet onClose={close}>
      <Sheet id="keyboard-shortcuts-help-container" title={t("Keyboard shortcuts")} onClose={close}>
        <table>
          <tbody>
            {listRows().map(({ action, keys, isDimmed }, row) => (
              <tr key={String(row)} class={isDimmed ? "insignificant" : undefined}>
                <th scope="row">{action}</th>
                <td>{keys}</td>
              </tr>
            ))}
          </tbody>
        </table>
      </Sheet>
    </ModalSheet>
  );
}
