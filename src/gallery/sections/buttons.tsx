import { Button } from "@velto/ui/components/button";
import { Group, GroupSeparator, GroupText } from "@velto/ui/components/group";
import { ChevronDownMedium } from "@velto/ui/components/icons/16px/chevron-down-medium";
import { Plus } from "@velto/ui/components/icons/16px/plus";
import { Trash } from "@velto/ui/components/icons/16px/trash";
import { Input } from "@velto/ui/components/input";
import { LinkButton } from "@velto/ui/components/link-button";
import { Loader } from "@velto/ui/components/loader";
import type { GallerySection } from "../section";

const VARIANTS = [
  "default",
  "outline",
  "ghost",
  "secondary",
  "destructive",
  "destructive-outline",
  "success",
  "link",
] as const;
const SIZES = ["xs", "sm", "default", "lg", "xl"] as const;
const ICON_SIZES = ["icon-xs", "icon-sm", "icon", "icon-lg", "icon-xl"] as const;

function Buttons() {
  return (
    <div className="flex flex-col items-start gap-6">
      {["Normal", "Pressed", "Loading", "Disabled"].map((state) => (
        <div key={state} className="flex flex-wrap gap-3">
          {VARIANTS.map((variant) => (
            <Button
              key={variant}
              variant={variant}
              loading={state === "Loading"}
              disabled={state === "Disabled"}
              data-pressed={state === "Pressed" ? "" : undefined}
            >
              {state}
            </Button>
          ))}
        </div>
      ))}
      <div className="flex items-center gap-3">
        {SIZES.map((size) => (
          <Button key={size} size={size} variant="outline">
            <Plus /> Add Asset
          </Button>
        ))}
      </div>
      <div className="flex items-center gap-3">
        {ICON_SIZES.map((size) => (
          <Button key={size} size={size} variant="ghost" aria-label="Delete">
            <Trash />
          </Button>
        ))}
        <LinkButton href="#loans" variant="outline">
          Open Loan
        </LinkButton>
        <Loader />
        <Loader size={16} className="text-app-blue" />
      </div>
      <div className="flex items-center gap-6">
        <Group aria-label="Save">
          <Button variant="outline">Save</Button>
          <GroupSeparator />
          <Button variant="outline" size="icon" aria-label="More">
            <ChevronDownMedium />
          </Button>
        </Group>
        <Group aria-label="Rate">
          <GroupText>Rate</GroupText>
          <GroupSeparator />
          <Input defaultValue="6.625" className="w-24" aria-label="Rate" />
          <GroupSeparator />
          <Button variant="outline">Lock</Button>
        </Group>
        <Group orientation="vertical" aria-label="Zoom">
          <Button variant="outline">Zoom In</Button>
          <GroupSeparator orientation="horizontal" />
          <Button variant="outline">Zoom Out</Button>
        </Group>
      </div>
    </div>
  );
}

export const section: GallerySection = { title: "Buttons and Groups", group: "Controls", Component: Buttons };
