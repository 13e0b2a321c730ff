import { HoverCard as Kit } from "radix-ui";
import {
  type ComponentProps,
  type FocusEventHandler,
  type PointerEventHandler,
  type Ref,
  type RefObject,
  useContext,
  useImperativeHandle,
  useState,
} from "react";
import { joinClasses } from "../joinClasses.ts";
import { SecondaryPageContext, type SecondaryPages } from "../navigation/SecondaryPageContext.ts";
import { leaveOverlay } from "../overlays/modalManager.ts";

/** What the kit wants to hear of the trigger. */
export interface HoverHandlers {
  onPointerEnter?: PointerEventHandler<HTMLElement>;
  onPointerLeave?: PointerEventHandler<HTMLElement>;
  onFocus?: FocusEventHandler<HTMLElement>;
  onBlur?: FocusEventHandler<HTMLElement>;
}

interface TriggerStandInProps extends HoverHandlers {
  element: RefObject<HTMLElement | null>;
  kit: RefObject<HoverHandlers | null>;
  ref?: Ref<HTMLElement>;
}

/** Stands in the kit for the trigger, which was drawn before. */
function TriggerStandIn({ element, kit, ref, ...handlers }: TriggerStandInProps) {
  useImperativeHandle(ref, () => element.current ?? document.body, [element]);
  useImperativeHandle(kit, () => handlers);
  return null;
}

type HoverCardPanelProps = ComponentProps<typeof Kit.Content> & Pick<TriggerStandInProps, "element" | "kit">;

/** The panel of a hover card, open at first, with the kit around it. */
export function HoverCardPanel({
  element,
  kit,
  className,
  align = "center",
  sideOffset = 4,
  ...props
}: HoverCardPanelProps) {
  const [isOpen, setIsOpen] = useState(true);

  const pages = useContext(SecondaryPageContext);
  /** A page that opens from here would lie under the card, and under the dialog that the trigger stands in. */
  const pagesFromCard: SecondaryPages | undefined = pages && {
    ...pages,
    push(url, index) {
      setIsOpen(false);
      if (element.current) leaveOverlay(element.current);
      pages.push(url, index);
    },
  };
  return (
    <SecondaryPageContext value={pagesFromCard}>
      <Kit.Root open={isOpen} onOpenChange={setIsOpen}>
        <Kit.Trigger asChild>
          <TriggerStandIn element={element} kit={kit} />
        </Kit.Trigger>
        {/* An entry of a long list would cut it off. */}
        <Kit.Portal>
          <Kit.Content
            className={joinClasses("panel hover-card-panel", className)}
            align={align}
            sideOffset={sideOffset}
            collisionPadding={10}
            {...props}
          />
        </Kit.Portal>
      </Kit.Root>
    </SecondaryPageContext>
  );
}
