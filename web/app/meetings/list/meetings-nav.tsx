import { MagnifyingGlass } from "@velto/ui/components/icons/16px/magnifying-glass";
import { InputGroup, InputGroupAddon, InputGroupInput } from "@velto/ui/components/input-group";
import { NavTabs, NavTabsRouter, NavTabsTab } from "@velto/ui/components/nav-tabs";
import { Link } from "@/lib/navigation/link";
import { usePathname } from "@/lib/navigation/router-context";
import { MEETINGS_PATHS, meetingsHref } from "../meetings-params";
import { useMeetingsSearch } from "./use-meetings-search";

/** The two lists, and a search in both. */
export function MeetingsNav() {
  const path = usePathname();
  const [q, setQ] = useMeetingsSearch();
  return (
    <>
      <NavTabsRouter value={{ path, Link }}>
        <NavTabs aria-label="Meetings">
          <NavTabsTab activeValue={MEETINGS_PATHS.upcoming} href={meetingsHref(MEETINGS_PATHS.upcoming, { q })}>
            Upcoming
          </NavTabsTab>
          <NavTabsTab activeValue={MEETINGS_PATHS.past} href={meetingsHref(MEETINGS_PATHS.past, { q })}>
            Past
          </NavTabsTab>
        </NavTabs>
      </NavTabsRouter>
      <InputGroup className="ms-auto max-w-60">
        <InputGroupAddon>
          <MagnifyingGlass aria-hidden="true" />
        </InputGroupAddon>
        <InputGroupInput
          type="search"
          aria-label="Search meetings"
          placeholder="Search Meetings…"
          value={q}
          onChange={({ target }) => void setQ(target.value)}
        />
      </InputGroup>
    </>
  );
}
