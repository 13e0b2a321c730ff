/*
 * Samples of buttons, fields and choices, each group in a Sample of its own with rows for what
 * belongs side by side. They show the states that are hard to reach otherwise, such as disabled,
 * invalid or pressed. Apart from one toggle button, the controls get only a starting value and
 * keep their own state, so they can be tried without any wiring. Controls without visible text
 * carry an aria-label, since the kit page is also checked for accessibility.
 */
import { Bookmark, Heart, Zap } from "lucide-react";
import { useState } from "react";
import { Button } from "../../ui/controls/Button.tsx";
import type { ButtonSize, ButtonVariant } from "../../ui/controls/buttonVariants.ts";
import { Checkbox } from "../../ui/controls/Checkbox.tsx";
import { RadioGroup, RadioGroupItem } from "../../ui/controls/RadioGroup.tsx";
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from "../../ui/controls/Select.tsx";
import { Slider } from "../../ui/controls/Slider.tsx";
import { Switch } from "../../ui/controls/Switch.tsx";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "../../ui/controls/Tabs.tsx";
import { Input, Label, Textarea } from "../../ui/controls/TextFields.tsx";
import { Row, Sample } from "./Sample.tsx";

/**
 * The type rejects names that no button variant has, but does not notice one left out. The toggle
 * variant is not in this list because it needs aria-pressed, and has its own samples below.
 */
const VARIANTS: ButtonVariant[] = [
  "default",
  "secondary",
  "secondary-2",
  "outline",
  "ghost",
  "link",
  "destructive",
  "ghost-destructive",
];
/**
 * Only sizes that hold text. The icon sizes are shown apart, on buttons that have a label for
 * screen readers instead.
 */
const TEXT_SIZES: ButtonSize[] = ["sm", "default", "lg"];

export function ButtonSamples() {
  // Starts pressed, so that both looks of a toggle are visible at once: the button beside it is
  // fixed as not pressed and does not react.
  const [isPressed, setIsPressed] = useState(true);
  return (
    <Sample title="Buttons">
      <Row>
        {VARIANTS.map((variant) => (
          <Button key={variant} variant={variant}>
            {variant}
          </Button>
        ))}
      </Row>
      <Row>
        {TEXT_SIZES.map((size) => (
          <Button key={size} size={size}>
            <Zap aria-hidden />
            {size}
          </Button>
        ))}
        <Button disabled>disabled</Button>
      </Row>
      <Row>
        <Button variant="outline" size="icon" aria-label="Like">
          <Heart aria-hidden />
        </Button>
        <Button variant="ghost" size="titlebar-icon" aria-label="Bookmark">
          <Bookmark aria-hidden />
        </Button>
        <Button variant="toggle" aria-pressed={isPressed} onClick={() => setIsPressed(!isPressed)}>
          pressed
        </Button>
        <Button variant="toggle" aria-pressed={false}>
          not pressed
        </Button>
      </Row>
    </Sample>
  );
}

export function FieldSamples() {
  // The first field is tied to its visible label by the id "kit-name", which must stay unique on
  // the whole page. The broken address is marked by aria-invalid alone, as nothing here validates.
  // With dir="auto" the browser takes the direction from the text, so the Arabic sample runs from
  // right to left even on a page that runs the other way.
  return (
    <Sample title="Fields">
      <Label htmlFor="kit-name">Display name</Label>
      <Input id="kit-name" defaultValue="Edda Rusk" />
      <Input aria-label="Relay" placeholder="Add a new relay" />
      <Input aria-label="Broken address" aria-invalid defaultValue="wss:/rooftops" />
      <Input aria-label="Disabled field" disabled defaultValue="Not now" />
      <Textarea aria-label="About" defaultValue="Puts things back on roofs. Ladders, copper, patience." />
      <Input aria-label="Arabic" dir="auto" defaultValue="ساعتي الشمسية تتأخر كلما مرّت غيمة" />
    </Sample>
  );
}

export function ChoiceSamples() {
  // Each radio value also makes the id that its label points to, "wifi" giving "kit-wifi", so the
  // values must not repeat. The tab for zaps has no content of its own, which works as long as it
  // is disabled. The first option of the select is long on purpose of width: the list has to cope
  // with it while the closed control shows the short "Read".
  return (
    <Sample title="Choices">
      <Row>
        <Checkbox aria-label="Checked" defaultChecked />
        <Checkbox aria-label="Not checked" />
        <Checkbox aria-label="Disabled" disabled defaultChecked />
        <Switch aria-label="On" defaultChecked />
        <Switch aria-label="Off" />
        <Switch aria-label="Disabled switch" disabled />
      </Row>
      <RadioGroup defaultValue="wifi" aria-label="Load pictures">
        {["always", "wifi", "never"].map((value) => (
          <Row key={value}>
            <RadioGroupItem id={`kit-${value}`} value={value} />
            <Label htmlFor={`kit-${value}`}>{value}</Label>
          </Row>
        ))}
      </RadioGroup>
      <Slider aria-label="Trust" defaultValue={[40]} enableHoverAnimation />
      <Tabs defaultValue="notes">
        <TabsList aria-label="Lists">
          <TabsTrigger value="notes">Notes</TabsTrigger>
          <TabsTrigger value="replies">Replies</TabsTrigger>
          <TabsTrigger value="zaps" disabled>
            Zaps
          </TabsTrigger>
        </TabsList>
        <TabsContent value="notes">Only notes</TabsContent>
        <TabsContent value="replies">Notes and replies</TabsContent>
      </Tabs>
      <Select defaultValue="read">
        <SelectTrigger aria-label="Use of the relay">
          <SelectValue />
        </SelectTrigger>
        <SelectContent>
          <SelectItem value="both">Read and write, for all that you have ever written</SelectItem>
          <SelectItem value="read">Read</SelectItem>
          <SelectItem value="write">Write</SelectItem>
        </SelectContent>
      </Select>
    </Sample>
  );
}
