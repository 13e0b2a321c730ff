import type { ComponentChildren, RefObject } from "preact";
import { useMemo, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { giveFocusBack } from "../../core/kit/menus/menuContainer.ts";
import { useLongPress } from "../../core/kit/useLongPress.ts";
import { EditHistoryModal, PostMenu, PostSheet } from "./lateParts.tsx";
import type { PostMenuItemsProps } from "./menu/PostMenuItems.tsx";
import type { ActedPost } from "./postActions.ts";
import { PostMenuContext } from "./postMenuState.ts";
import type { PostSheetName } from "./sheets/PostSheet.tsx";

type Anchor = { point: { x: number; y: number }; isHeld?: boolean } | { element: HTMLElement };

type MenuItems = Pick<
  PostMenuItemsProps,
  "quoteOffer" | "showReactions" | "canTranslate" | "isTranslating" | "translate" | "onStatusLinkClick"
>;

export interface PostFrameProps {
  frameRef: RefObject<HTMLDivElement>;
  /** The post's key in the store */
  postKey: string;
  class: string;
  /** How long its text is */
  weight: number | undefined;
  hasWeight?: boolean;
  isLarge: boolean;
  /** Whether a press that lasts, or the pointer's other button, opens its menu */
  hasMenu: boolean;
  acted: ActedPost;
  menu: MenuItems;
  children: ComponentChildren;
}

/** A link to the outside keeps the platform's own menu, and so does selected text. */
function wantsPlatformMenu({ target, metaKey }: MouseEvent): boolean {
  const link = target instanceof Element ? target.closest("a") : null;
  const isOutside = Boolean(link && !link.getAttribute("href")?.startsWith("#"));
  const selection = getSelection();
  const isSelected = Boolean(
    selection?.toString() && target instanceof Node && selection.containsNode(target, true),
  );
  return metaKey || isOutside || isSelected;
}

/** A post's element, with its menu and what that opens. The post itself isn't drawn anew for them. */
export function PostFrame({ frameRef, isLarge, hasMenu, acted, menu, weight, ...props }: PostFrameProps) {
  const [anchor, setAnchor] = useState<Anchor>();
  const [hasHistory, setHasHistory] = useState(false);
  const [sheet, setSheet] = useState<PostSheetName>();
  const { post, keepStored, facts } = acted;
  const { instance } = facts;
  const showHistory = () => setHasHistory(true);
  const state = useMemo(
    () => ({
      isOpen: Boolean(anchor),
      isUnderButton: Boolean(anchor && "element" in anchor),
      openUnder: (element: HTMLElement) => setAnchor({ element }),
      showHistory,
    }),
    [anchor],
  );

  const press = useLongPress((event) => {
    if (hasMenu && !wantsPlatformMenu(event)) {
      setAnchor({ point: { x: event.clientX, y: event.clientY }, isHeld: true });
    }
  });

  function openMenu(event: MouseEvent) {
    if (!hasMenu || wantsPlatformMenu(event)) return;
    event.preventDefault();
    event.stopPropagation();
    const isHeld = event instanceof PointerEvent && event.pointerType === "touch";
    setAnchor({ point: { x: event.clientX, y: event.clientY }, isHeld });
  }

  function closeMenu() {
    const place = frameRef.current?.parentElement?.closest<HTMLElement>("a, [tabindex]");
    giveFocusBack(anchor && "element" in anchor ? anchor.element : place);
    setAnchor(undefined);
  }

  return (
    // Most posts stand in a link, which takes no name from an article or a header in it.
    // biome-ignore lint/a11y/noStaticElementInteractions: what the menu offers is there for the keyboard too
    <div
      ref={frameRef}
      role={isLarge ? "article" : undefined}
      data-state-post-id={props.postKey}
      tabIndex={-1}
      class={anchor ? `${props.class} status-menu-open` : props.class}
      data-content-text-weight={props.hasWeight ? weight : undefined}
      style={props.hasWeight || isLarge ? { "--content-text-weight": weight } : undefined}
      onContextMenu={openMenu}
      {...press}
    >
      <PostMenuContext.Provider value={state}>{props.children}</PostMenuContext.Provider>
      {anchor && (
        <PostMenu
          {...acted}
          {...menu}
          isLarge={isLarge}
          showHistory={showHistory}
          openSheet={setSheet}
          onClose={closeMenu}
          {...("point" in anchor
            ? { anchorPoint: anchor.point, isOpenedByHolding: anchor.isHeld }
            : { anchorRef: { current: anchor.element } })}
        />
      )}
      {sheet && (
        <PostSheet name={sheet} {...{ post, instance, keepStored }} onClose={() => setSheet(undefined)} />
      )}
      {hasHistory && (
        <EditHistoryModal
          status={post}
          instance={instance}
          fetchStatusHistory={async () =>
            clientApi({ instance }).masto.v1.statuses.$select(post.id).history.list()
          }
          onClose={() => setHasHistory(false)}
        />
      )}
    </div>
  );
}
