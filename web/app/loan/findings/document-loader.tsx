import { Spinner } from "@velto/ui/components/spinner";

export const DocumentLoader = () => (
  <div className="grid size-full place-items-center">
    <Spinner role="status" aria-label="Loading document" />
  </div>
);
