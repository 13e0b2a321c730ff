import { MenuDivider, MenuHeader, MenuItem } from "@szhsin/react-menu";
import { useState } from "preact/hooks";
import { Icon } from "../icons/Icon.tsx";
import { DirectionalSubMenu } from "../menus/DirectionalSubMenu.tsx";
import { MenuConfirm } from "../menus/MenuConfirm.tsx";
import { MenuLink } from "../menus/MenuLink.tsx";
import { ViewportMenu } from "../menus/ViewportMenu.tsx";
import { ModalSheet } from "../sheets/ModalSheet.tsx";
import { Sheet } from "../sheets/Sheet.tsx";
import { showToastNotice } from "../toasts/showToastNotice.ts";
import { Sample } from "./Sample.tsx";

export function SampleMenu() {
  return (
    <ViewportMenu
      menuButton={
        <button type="button" class="btn">
          <Icon icon="more" size="l" alt="More" />
        </button>
      }
    >
      <MenuHeader>Oda Brekke</MenuHeader>
      <MenuLink to="/notifications">
        <Icon icon="notification" size="l" />
        Notifications
      </MenuLink>
      <MenuItem>
        <Icon icon="link" size="l" />
        Copy link
      </MenuItem>
      <MenuItem type="checkbox" checked>
        <Icon icon="bookmark" size="l" />
        Bookmarked
      </MenuItem>
      <DirectionalSubMenu
        label={
          <>
            <Icon icon="mute" size="l" />
            Mute…
          </>
        }
      >
        <MenuItem>One hour</MenuItem>
        <MenuItem>For ever</MenuItem>
      </DirectionalSubMenu>
      <MenuItem disabled>
        <Icon icon="pin" size="l" />
        Pin
      </MenuItem>
      <MenuDivider />
      <MenuItem className="danger">
        <Icon icon="flag" size="l" />
        Report post…
      </MenuItem>
    </ViewportMenu>
  );
}

function SheetSample() {
  const [depth, setDepth] = useState(0);
  const close = () => setDepth((now) => now - 1);
  return (
    <>
      <button type="button" class="btn" onClick={() => setDepth(1)}>
        Open a sheet
      </button>
      {Array.from({ length: depth }, (_, position) => (
        <ModalSheet key={String(position)} onClose={close}>
          <Sheet title={position === 0 ? "A sheet" : "A sheet on a sheet"} onClose={close}>
            <p>
              Escape, the back gesture and a press beside it close it, unless something typed would be lost.
            </p>
            <textarea aria-label="Text" placeholder="Type something" />
            <p class="kit-row">
              <button type="button" class="btn primary" onClick={() => setDepth(depth + 1)}>
                Another one
              </button>
              <SampleMenu />
            </p>
          </Sheet>
        </ModalSheet>
      ))}
    </>
  );
}

export function LayerSamples() {
  return (
    <Sample title="Menus, sheets, toasts">
      <p class="kit-row">
        <SampleMenu />
        <MenuConfirm
          confirmLabel={
            <>
              <Icon icon="block" size="l" />
              Block @oda?
            </>
          }
          menuItemClassName="danger"
        >
          <button type="button" class="btn danger">
            Block @oda…
          </button>
        </MenuConfirm>
        <SheetSample />
      </p>
      <p class="kit-row">
        <button type="button" class="btn" onClick={() => showToastNotice("Post text copied")}>
          Say it
        </button>
        <button
          type="button"
          class="btn"
          onClick={() =>
            showToastNotice({ text: "Post published. Check it out.", onClick: (toast) => toast.hideToast() })
          }
        >
          Say what can be pressed
        </button>
        <button
          type="button"
          class="btn"
          onClick={() =>
            showToastNotice({ text: "Unable to load posts.", className: "alert", gravity: "top" })
          }
        >
          Say what failed
        </button>
      </p>
    </Sample>
  );
}
