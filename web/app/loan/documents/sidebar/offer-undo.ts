import { toastManager } from "@velto/ui/components/toast";

interface Ended {
  id: string;
  title: string;
  description: string | undefined;
  takeBack: () => void;
}

/** The ticks stand close together, and what one of them ends leaves the list. */
export function offerUndo({ id, title, description, takeBack }: Ended): void {
  const onClick = () => {
    toastManager.close(id);
    takeBack();
  };
  toastManager.add({ id, type: "success", title, description, actionProps: { children: "Undo", onClick } });
}
