import { Buildings16 } from "@velto/ui/components/icons/16px/buildings";
import {
  ArrowLeftRight,
  Blocks,
  BookUser,
  BrainCircuit,
  Cable,
  CodeXml,
  Cpu,
  DollarSign,
  FileCheck2,
  Globe,
  IdCard,
  LayoutGrid,
  MessageSquareDot,
  MessagesSquare,
  PhoneOutgoing,
  PiggyBank,
  Receipt,
  Scale,
  ShieldCheck,
  SlidersHorizontal,
  Split,
  SquareCheck,
  SquareStack,
  UserRound,
  UsersRound,
  Voicemail,
} from "lucide-react";
import MiniSearch from "minisearch";
import type { ComponentType } from "react";
import type { Offered } from "@velto/definitions/rights";

interface NavLinkEntry {
  /** The link's address, also used as its id. */
  href: string;
  label: string;
  icon: ComponentType<{ className?: string }>;
  /** Further words by which a search finds it. */
  keywords?: string;
  /** The page isn't built yet. */
  unimplemented?: boolean;
  showWhen?: Offered;
  /** Path that decides whether the link is marked, in place of `href`. */
  activePath?: string;
  isExpandable?: boolean;
}

interface NavGroupEntry {
  id: string;
  /** The group's heading, also the name under which it is stored as closed. */
  label: string;
  items: readonly NavNode[];
  showWhen?: Offered;
  /** Shows the links without a heading. */
  hidden?: boolean;
}

export type NavLink = NavLinkEntry & { type: "item" };
export type NavGroup = NavGroupEntry & { type: "group" };
export type NavNode = NavLink | NavGroup;

export const navLink = (entry: NavLinkEntry): NavLink => ({ ...entry, type: "item" });
export const navGroup = (entry: NavGroupEntry): NavGroup => ({ ...entry, type: "group" });

const page = (
  path: string,
  label: string,
  icon: NavLinkEntry["icon"],
  more?: Pick<NavLinkEntry, "keywords" | "showWhen" | "unimplemented">,
) => navLink({ href: `/settings/${path}`, label, icon, ...more });

/** The page isn't built yet: its link is shown, but can't be opened. */
const LATER = { unimplemented: true };

export const items: readonly NavNode[] = [
  navGroup({
    id: "personal",
    label: "Personal",
    items: [
      page("preferences", "Preferences", SlidersHorizontal),
      page("profile", "Profile", UserRound),
      page("notifications", "Notifications", MessageSquareDot),
      page("voicemail", "Voicemail", Voicemail),
      page("message-templates", "Message Templates", SquareStack, LATER),
      page("connected-accounts", "Connected Accounts", Cpu),
    ],
  }),
  navGroup({
    id: "leads",
    label: "Leads",
    items: [page("lead-sources", "Sources", Cable), page("rules-of-engagement", "Rules of Engagement", Split)],
  }),
  navGroup({
    id: "loans",
    label: "Loans",
    items: [
      page("investors", "Investors", PiggyBank),
      page("products", "Products", LayoutGrid),
      page("margin-rules", "Margin Rules", DollarSign),
      page("origination-fees", "Origination Fees", Receipt),
      page("conditions", "Conditions", SquareCheck),
    ],
  }),
  navGroup({
    id: "features",
    label: "Features",
    items: [
      page("ai", "AI & Agents", BrainCircuit, { keywords: "Automation Property Tax Transcription" }),
      page("trusted-calling", "Trusted Calling", PhoneOutgoing, LATER),
      page("messaging", "Messaging", MessagesSquare, LATER),
      page("borrower-portal", "Borrower Portal", Globe, LATER),
      page("pre-approval-letter", "Pre-Approval Letter", FileCheck2),
      page("automated-compliance", "Compliance", Scale, LATER),
      page("integrations", "Integrations", Blocks),
    ],
  }),
  navGroup({
    id: "administration",
    label: "Administration",
    items: [
      page("company", "Company", Buildings16, { showWhen: "maySeeTeamSettings" }),
      page("teams", "Teams", IdCard, { showWhen: "maySeeTeamSettings", unimplemented: true }),
      page("members", "Members", UsersRound),
      page("phone-numbers", "Phone Numbers", BookUser),
      page("security", "Security", ShieldCheck, LATER),
      page("api", "API", CodeXml, LATER),
      page("import-export", "Import & Export", ArrowLeftRight, LATER),
    ],
  }),
];

/** All links in their order. A group's required right applies to its links. */
export const collectNavLinks = (nodes: readonly NavNode[], inherited?: Offered): NavLink[] =>
  nodes.flatMap((node) => {
    const showWhen = node.showWhen ?? inherited;
    return node.type === "group" ? collectNavLinks(node.items, showWhen) : [{ ...node, showWhen }];
  });

export const navLinks: readonly NavLink[] = collectNavLinks(items);
export const linksByHref: ReadonlyMap<string, NavLink> = new Map(navLinks.map((link) => [link.href, link]));

export const settingsSearch = new MiniSearch<NavLink>({
  idField: "href",
  fields: ["label", "keywords"],
  searchOptions: { combineWith: "AND", prefix: true, fuzzy: 0.2 },
});
settingsSearch.addAll(navLinks);

interface Shown {
  searchQuery: string;
  pinnedHrefs: readonly string[];
  mayShow: (right: Offered) => boolean;
}

/** What the sidebar lists: pinned pages first, then the others in their groups; during a search only the matches. */
export function displayedNodes({ searchQuery, pinnedHrefs, mayShow }: Shown): readonly NavNode[] {
  const text = searchQuery.trim();
  const matches = text === "" ? undefined : new Set(settingsSearch.search(text).map(({ id }) => id as string));
  const isShown = ({ href, showWhen }: NavLink) => (matches?.has(href) ?? true) && (!showWhen || mayShow(showWhen));
  const shown = new Set(navLinks.filter(isShown).map(({ href }) => href));
  const pinned = pinnedHrefs.filter((href) => shown.has(href)).map((href) => linksByHref.get(href)!);

  const remaining = (nodes: readonly NavNode[]): NavNode[] =>
    nodes.flatMap((node): NavNode[] => {
      if (node.type === "item")
        return shown.has(node.href) && !pinned.some(({ href }) => href === node.href) ? [node] : [];
      const children = remaining(node.items);
      return children.length > 0 ? [{ ...node, items: children }] : [];
    });
  const grouped = remaining(items);
  return pinned.length > 0 ? [navGroup({ id: "pinned", label: "Pinned", items: pinned }), ...grouped] : grouped;
}
