import { FocusableItem } from "@szhsin/react-menu";
import { Link, type LinkProps } from "../links/Link.tsx";

export interface MenuLinkProps extends LinkProps {
  className?: string;
  disabled?: boolean;
}

/** A menu entry that leads somewhere. */
export function MenuLink({ className, disabled, onClick, ...props }: MenuLinkProps) {
  return (
    <FocusableItem className={className} disabled={disabled}>
      {({ ref, closeMenu }) => (
        <Link
          {...props}
          ref={ref}
          onClick={(event) => {
            // A press with the keyboard gives the focus back to the menu's button.
            closeMenu(event.detail === 0 ? "Enter" : undefined);
            onClick?.(event);
          }}
        />
      )}
    </FocusableItem>
  );
}
