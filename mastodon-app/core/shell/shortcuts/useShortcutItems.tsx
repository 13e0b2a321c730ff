import { useMemo } from "preact/hooks";
import { useSnapshot } from "valtio";
import { Icon } from "../../kit/icons/Icon.tsx";
import { Avatar } from "../../kit/people/Avatar.tsx";
import { states } from "../../state/states.ts";
import { describeShortcut, readShortcut, type ShortcutInfo } from "./shortcutTypes.ts";

export type ShortcutItem = ShortcutInfo & { key: string };

/** The user's shortcuts as the bar and the menu show them. */
export function useShortcutItems(): ShortcutItem[] {
  const { shortcuts } = useSnapshot(states);
  return useMemo(
    () =>
      shortcuts.flatMap((shortcut, position) => {
        const read = readShortcut(shortcut);
        const key = `${position} ${JSON.stringify(read)}`;
        return read ? { ...describeShortcut(read, position), key } : [];
      }),
    [shortcuts],
  );
}

export function ShortcutPicture({ item, size }: { item: ShortcutInfo; size: "l" | "xl" }) {
  return item.avatar ? <Avatar url={item.avatar} size="l" /> : <Icon icon={item.icon} size={size} />;
}
