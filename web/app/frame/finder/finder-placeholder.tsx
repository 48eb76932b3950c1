import { MagnifyingGlass } from "@velto/ui/components/icons/16px/magnifying-glass";
import { InputGroup, InputGroupAddon, InputGroupInput } from "@velto/ui/components/input-group";
import { Kbd } from "@velto/ui/components/kbd";

/** Looks like the finder until it is there. */
export function FinderPlaceholder() {
  return (
    <InputGroup inert>
      <InputGroupInput type="search" placeholder="Search loans, teams & pages…" />
      <InputGroupAddon>
        <MagnifyingGlass />
      </InputGroupAddon>
      <InputGroupAddon align="inline-end">
        <Kbd>F</Kbd>
      </InputGroupAddon>
    </InputGroup>
  );
}
