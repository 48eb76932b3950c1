import { Button } from "@velto/ui/components/button";
import { Empty } from "@velto/ui/components/empty";
import { CallIncoming16 } from "@velto/ui/components/icons/16px/call-incoming";
import type { GallerySection } from "../section";

function Placeholders() {
  return (
    <div className="grid max-w-5xl grid-cols-2 gap-6">
      <Empty>
        <Empty.Header>
          <Empty.Header.Media variant="icon">
            <CallIncoming16 />
          </Empty.Header.Media>
          <Empty.Header.Title>No Calls</Empty.Header.Title>
          <Empty.Header.Description>Calls that you make or miss appear here.</Empty.Header.Description>
        </Empty.Header>
        <Empty.Content>
          <Button variant="outline">Open Dialer</Button>
        </Empty.Content>
      </Empty>
      <Empty align="start">
        <Empty.Header>
          <Empty.Header.Media variant="icon">
            <CallIncoming16 />
          </Empty.Header.Media>
          <Empty.Header.Title>No Active Loans</Empty.Header.Title>
          <Empty.Header.Description>Your active assigned loans appear here.</Empty.Header.Description>
        </Empty.Header>
      </Empty>
    </div>
  );
}

export const section: GallerySection = { title: "Placeholders", group: "Feedback", Component: Placeholders };
