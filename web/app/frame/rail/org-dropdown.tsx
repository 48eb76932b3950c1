import { api } from "@velto/backend/convex/_generated/api";
import { Avatar, AvatarFallback, AvatarImage } from "@velto/ui/components/avatar";
import { toastManager } from "@velto/ui/components/toast";
import { getInitials } from "@/lib/names/initials";
import { ArrowLeftRight, Settings } from "lucide-react";
import { useEffect } from "react";
import { authClient } from "@/lib/auth/auth-client";
import { useFastQuery } from "@/lib/data/queries";
import { useRouter } from "@/lib/navigation/router-context";
import { RailButton } from "./rail-button";
import { type MenuNode, ResponsiveMenu } from "./responsive-menu";
import { ORGANIZATION_NOTICE, showSwitchFailure, switchOrganization } from "./switch-organization";

/** The organisation whose loans are on screen, with the way to its settings and to the member's other ones. */
export function OrgDropdown() {
  const { name, imageUrl } = useFastQuery(api.organizations.getMine);
  const currentId = authClient.useActiveOrganization().data?.id;
  const logo = useFastQuery(api.marketingSettings.getSquareLogoUrl) ?? imageUrl;
  const organizations = authClient.useListOrganizations().data ?? [];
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
        const isChosen = organization.id === currentId;
        // The list is as old as the session; the company on screen may have got another name since.
        const shown = isChosen ? { name, logo } : organization;
        return {
          type: "item",
          label: shown.name,
          icon: (
            <Avatar square className="size-5">
              <AvatarImage src={shown.logo ?? undefined} />
              <AvatarFallback>{getInitials(shown.name)}</AvatarFallback>
            </Avatar>
          ),
          isChosen,
          onClick: isChosen ? undefined : () => void change(organization),
        };
      }),
    });
  return (
    <ResponsiveMenu
      items={items}
      side="right"
      align="start"
      aria-label="App Sidebar Menu"
      render={<RailButton tooltip={name} />}
    >
      <Avatar square className="size-8">
        {logo && <AvatarImage src={logo} width={1024} height={1024} sizes="250px" className="bg-white p-0.5" />}
        {/* Not for the moment that the logo takes to load. */}
        <AvatarFallback delay={logo ? 500 : undefined}>{getInitials(name)}</AvatarFallback>
      </Avatar>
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
