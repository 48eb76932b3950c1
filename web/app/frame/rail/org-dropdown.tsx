import { api } from "@velto/backend/convex/_generated/api";
import { Avatar, AvatarFallback, AvatarImage } from "@velto/ui/components/avatar";
import { toastManager } from "@velto/ui/components/toast";
import { getInitials } from "@/lib/names/initials";
import { ArrowLeftRight, Settings } from "lucide-react";
import { useEffect } from "react";
import { useFastQuery, useQuery } from "@/lib/data/queries";
import { useRouter } from "@/lib/navigation/router-context";
import { RailButton } from "./rail-button";
import { type MenuNode, ResponsiveMenu } from "./responsive-menu";
import { ORGANIZATION_NOTICE, showSwitchFailure, switchOrganization } from "./switch-organization";

/** The organisation whose loans are on screen, with the way to its settings and to the member's other ones. */
export function OrgDropdown() {
  const { name, imageUrl } = useFastQuery(api.organizations.getMine);
  const logo = useFastQuery(api.marketingSettings.getSquareLogoUrl) ?? imageUrl;
  const organizations = useQuery(api.organizations.listMine, {}) ?? [];
  const isNews = organizations.some(({ unread }) => unread > 0);
  const router = useRouter();
  // The frame is built anew for the other organisation.
  useEffect(() => () => toastManager.close(ORGANIZATION_NOTICE), []);
  const items: MenuNode[] = [
    {
      type: "item",
      label: "Settings",
      icon: <Settings data-slot="icon" />,
      onClick: () => router.push("/settings/preferences"),
    },
  ];
  if (organizations.length > 1)
    items.push({
      type: "submenu",
      label: "Change Organization",
      icon: <ArrowLeftRight data-slot="icon" />,
      subItems: organizations.map((organization) => {
        const { isOpen, unread } = organization;
        return {
          type: "item",
          label: organization.name,
          icon: (
            <Avatar square className="size-5">
              <AvatarImage src={organization.imageUrl} />
              <AvatarFallback>{getInitials(organization.name)}</AvatarFallback>
            </Avatar>
          ),
          isChosen: isOpen,
          note: unread > 0 ? `${unread} unread` : undefined,
          onClick: isOpen ? undefined : () => void change(organization),
        };
      }),
    });
  return (
    <ResponsiveMenu
      items={items}
      side="right"
      align="start"
      aria-label="App Sidebar Menu"
      render={<RailButton tooltip={isNews ? `${name}. News in another organization` : name} className="relative" />}
    >
      <Avatar square className="size-8">
        {logo && <AvatarImage src={logo} width={1024} height={1024} sizes="250px" className="bg-white p-0.5" />}
        {/* Not for the moment that the logo takes to load. */}
        <AvatarFallback delay={logo ? 500 : undefined}>{getInitials(name)}</AvatarFallback>
      </Avatar>
      {isNews && <span className="absolute top-1 right-1 size-2.5 rounded-full bg-destructive-fill" />}
    </ResponsiveMenu>
  );
}

async function change({ id, name }: { id: string; name: string }) {
  const title = `Opening ${name}`;
  toastManager.add({ id: ORGANIZATION_NOTICE, type: "loading", title, timeout: 0 });
  try {
    await switchOrganization(id);
  } catch (error) {
    showSwitchFailure(error);
  }
}
