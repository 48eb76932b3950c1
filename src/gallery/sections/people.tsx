import { APP_COLOR, getLiveblocksColor } from "@velto/utils/app-color";
import { Avatar, AvatarFallback, AvatarImage } from "@velto/ui/components/avatar";
import { Telephone16 } from "@velto/ui/components/icons/16px/telephone16";
import { Skeleton } from "@velto/ui/components/skeleton";
import type { GallerySection } from "../section";

const PICTURE =
  "data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 4 6'%3E%3Cpath fill='%2399b' d='M0 0h4v6H0z'/%3E%3Ccircle cx='2' cy='2.6' r='1' fill='%23fff'/%3E%3Ccircle cx='2' cy='5.6' r='1.8' fill='%23fff'/%3E%3C/svg%3E";

const PEOPLE = ["Dana Whitfield", "Ravi Subramaniam", "Helen Kowalczyk", "Marcus Bell"];

function initials(name: string) {
  return name
    .split(" ")
    .map((word) => word[0])
    .join("");
}

function People() {
  return (
    <div className="flex flex-col gap-6">
      <div className="flex items-center gap-2">
        {APP_COLOR.map((color) => (
          <Avatar key={color} color={color} size="lg">
            <AvatarFallback>AB</AvatarFallback>
          </Avatar>
        ))}
        <Avatar color="veltoBlue" size="lg">
          <AvatarFallback>V</AvatarFallback>
        </Avatar>
        <Avatar color="veltoRed" size="lg">
          <AvatarFallback>V</AvatarFallback>
        </Avatar>
      </div>
      <div className="flex items-center gap-2">
        <Avatar size="sm">
          <AvatarFallback icon={<Telephone16 className="size-3.5" />} />
        </Avatar>
        <Avatar size="default" color="purple">
          <AvatarFallback>MO</AvatarFallback>
        </Avatar>
        <Avatar square size="lg" color="blue">
          <AvatarFallback>NL</AvatarFallback>
        </Avatar>
        <Avatar size="lg">
          <AvatarImage src={PICTURE} alt="Dana Whitfield" />
          <AvatarFallback>DW</AvatarFallback>
        </Avatar>
        <Avatar size="lg" color="orange">
          <AvatarImage src="data:image/png;base64,broken" />
          <AvatarFallback>HK</AvatarFallback>
        </Avatar>
        <Avatar className="size-16" color="pink">
          <AvatarFallback>DW</AvatarFallback>
        </Avatar>
      </div>
      <div className="flex gap-10">
        {[false, true].map((loading) => (
          <ul key={String(loading)} className="flex flex-col gap-2">
            {PEOPLE.map((name) => (
              <li key={name} className="flex items-center gap-2">
                <Skeleton loading={loading}>
                  <Avatar size="sm" color={APP_COLOR[getLiveblocksColor(name)]}>
                    <AvatarFallback>{initials(name)}</AvatarFallback>
                  </Avatar>
                </Skeleton>
                <div className="font-medium">
                  <Skeleton loading={loading}>{name}</Skeleton>
                </div>
                <div className="text-muted-foreground">
                  <Skeleton loading={loading}>Outbound · Completed</Skeleton>
                </div>
              </li>
            ))}
          </ul>
        ))}
      </div>
    </div>
  );
}

export const section: GallerySection = { title: "People and Skeletons", group: "Feedback", Component: People };
