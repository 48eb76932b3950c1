import { toastManager } from "@velto/ui/components/toast";

interface Ended {
  id: string;
  title: string;
  description: string;
  takeBack: () => void;
}

/** What is ended leaves its list: nobody would find it there to take the slip back. */
export function offerUndo({ id, title, description, takeBack }: Ended): void {
  const onClick = () => {
    toastManager.close(id);
    takeBack();
  };
  toastManager.add({ id, type: "success", title, description, actionProps: { children: "Undo", onClick } });
}
