import { toastManager } from "@velto/ui/components/toast";

interface Ended {
  id: string;
  title: string;
  description: string;
  takeBack: () => void;
}

/** An ended request leaves its list, where it could no longer be taken back. */
export function offerUndo({ id, title, description, takeBack }: Ended): void {
  const onClick = () => {
    toastManager.close(id);
    takeBack();
  };
  toastManager.add({ id, type: "success", title, description, actionProps: { children: "Undo", onClick } });
}
