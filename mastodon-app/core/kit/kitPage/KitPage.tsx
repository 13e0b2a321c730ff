import { Logo } from "../Logo.tsx";
import { ContentSamples } from "./ContentSamples.tsx";
import { ControlSamples } from "./ControlSamples.tsx";
import { LayerSamples } from "./LayerSamples.tsx";
import { PeopleSamples } from "./PeopleSamples.tsx";
import "./KitPage.css";

/** Every element that the screens are made of, in all its states. Only the practice build has this page. */
export function KitPage() {
  return (
    <main class="kit-page deck-container" tabIndex={-1}>
      <header class="kit-mast">
        <Logo />
        <div>
          <h1>Mirelo</h1>
          <p>Sheets of paper on a desk. Green can be pressed; the lamp shows what is new.</p>
        </div>
      </header>
      <div class="kit-board">
        <ControlSamples />
        <PeopleSamples />
        <ContentSamples />
        <LayerSamples />
      </div>
    </main>
  );
}
