import { cloneElement, createRef, type ReactElement } from "react";
import { describe, expect, it } from "vitest";
import { render } from "vitest-browser-react";

export type ConformingPart = {
  /** The part with only what it can't do without. */
  part: ReactElement<object>;
  /** Its part name; none for the few that have no name. */
  slot?: string;
  /** Puts around it the parts that it needs. */
  inside?: (part: ReactElement) => ReactElement;
  /** Where the caller's class list goes if not to the element itself. */
  classOn?: string;
  /** Another element for the part to become, with the class `given`; off for parts that always draw their own. */
  becomes?: ReactElement | false;
};

async function show(entry: ConformingPart, props: object): Promise<HTMLElement> {
  const part = cloneElement(entry.part, { ["data-testid" as string]: "part", ...props });
  await render(entry.inside ? entry.inside(part) : part);
  const find = () => document.querySelector<HTMLElement>("[data-testid=part]");
  await expect.poll(find).not.toBeNull();
  return find() as HTMLElement;
}

/** What every part of the kit promises: its name, the caller's attributes, class list, reference and element. */
export function describeConformance(parts: Record<string, ConformingPart>) {
  describe.each(Object.entries(parts))("%s", (_, entry) => {
    it("passes attributes, class list and reference on and bears its part name", async () => {
      const ref = createRef<HTMLElement>();
      const element = await show(entry, { ref, className: "from-caller", "aria-description": "passed on" });
      expect(element.getAttribute("aria-description")).toBe("passed on");
      expect(element.dataset.slot).toBe(entry.slot);
      expect(ref.current).toBe(element);
      expect((entry.classOn ? element.closest(entry.classOn) : element)?.classList).toContain("from-caller");
    });

    const { becomes = <section className="given" /> } = entry;
    if (!becomes) return;
    it("is drawn as the element it is given", async () => {
      const element = await show(entry, { render: becomes });
      expect(element.classList).toContain("given");
      expect(element.dataset.slot).toBe(entry.slot);
    });
  });
}
