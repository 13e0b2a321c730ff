import { type ComponentType, useState } from "react";
import { expect, onTestFinished, test } from "vitest";
import { render } from "vitest-browser-react";
import { Input, Textarea } from "./TextFields.tsx";

interface FieldProps {
  Field: ComponentType<{
    dir: string;
    value: string;
    onChange: (event: { target: { value: string } }) => void;
  }>;
}

function TestField({ Field }: FieldProps) {
  const [value, setValue] = useState("");
  return <Field dir="auto" value={value} onChange={({ target }) => setValue(target.value)} />;
}

test.each([Input, Textarea])(
  "an empty field begins on the side of the interface, a text on its own",
  async (Field) => {
    document.documentElement.dir = "rtl";
    onTestFinished(() => document.documentElement.removeAttribute("dir"));
    const { getByRole } = await render(<TestField Field={Field} />);
    const field = getByRole("textbox");
    const getDirection = () => getComputedStyle(field.element()).direction;
    expect(getDirection()).toBe("rtl");
    await field.fill("Anna.");
    expect(getDirection()).toBe("ltr");
    await field.fill("");
    expect(getDirection()).toBe("rtl");
  },
);
