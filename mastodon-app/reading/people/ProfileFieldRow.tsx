/*
 * Renders one table row with two text inputs, a label and its content, and a menu to move or
 * delete the row. The inputs are uncontrolled: typed text lives in the form and is read from there
 * by input name. The row keeps no state, so moving and deleting are left to the parent through
 * callbacks.
 */
import { MenuDivider, MenuItem } from "@szhsin/react-menu";
import { t } from "../../core/i18n/t.ts";
import { getRoom } from "../../core/kit/graphemeInput.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { MenuConfirm } from "../../core/kit/menus/MenuConfirm.tsx";
import { MoreMenu } from "../../core/kit/menus/MoreMenu.tsx";

export interface ProfileFieldRowProps {
  defaultName: string;
  defaultValue: string;
  disabled: boolean;
  /**
   * Goes into the names of both inputs and so ties label and content together: index 2 gives
   * `fields_attributes[2][name]` and `fields_attributes[2][value]`. Two rows with the same index
   * would clash in the submitted form.
   */
  index: number;
  /**
   * Not used as `maxLength` directly: `getRoom` works out that attribute from this limit and the
   * initial text.
   */
  nameMaxLength: number;
  valueMaxLength: number;
  onDelete: () => void;
  onMoveUp: () => void;
  onMoveDown: () => void;
  /**
   * The row doesn't know how many others there are, so the parent says whether a move is possible;
   * the menu entry is disabled otherwise.
   */
  canMoveUp: boolean;
  canMoveDown: boolean;
}

/** One of the things that a profile tells in a table. */
export function ProfileFieldRow({
  defaultName,
  defaultValue,
  disabled,
  index,
  ...props
}: ProfileFieldRowProps) {
  // White space alone counts as blank. A row that has nothing in either default is deleted without
  // the question.
  const isBlank = !defaultName.trim() && !defaultValue.trim();
  return (
    <tr>
      <td>
        <grapheme-input>
          <input
            type="text"
            name={`fields_attributes[${index}][name]`}
            defaultValue={defaultName}
            disabled={disabled}
            maxLength={getRoom(props.nameMaxLength, defaultName)}
            required
            dir="auto"
            enterkeyhint="next"
            aria-label={t("Label")}
          />
        </grapheme-input>
      </td>
      <td>
        <grapheme-input>
          <input
            type="text"
            name={`fields_attributes[${index}][value]`}
            defaultValue={defaultValue}
            disabled={disabled}
            maxLength={getRoom(props.valueMaxLength, defaultValue)}
            required
            dir="auto"
            enterkeyhint="done"
            aria-label={t("Content")}
          />
        </grapheme-input>
      </td>
      <td>
        <MoreMenu>
          <MenuItem disabled={!props.canMoveUp} onClick={props.onMoveUp}>
            <Icon icon="arrow-up" /> <span>{t("Move up")}</span>
          </MenuItem>
          <MenuItem disabled={!props.canMoveDown} onClick={props.onMoveDown}>
            <Icon icon="arrow-down" /> <span>{t("Move down")}</span>
          </MenuItem>
          <MenuDivider />
          <MenuConfirm
            subMenu
            confirm={!isBlank}
            menuItemClassName="danger"
            confirmLabel={t("Delete this field?")}
            onClick={props.onDelete}
          >
            <>
              <Icon icon="trash" /> <span>{t("Delete…")}</span>
            </>
          </MenuConfirm>
        </MoreMenu>
      </td>
    </tr>
  );
}
