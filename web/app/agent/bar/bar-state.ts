export interface BarState {
  /** Chats that the member has taken out of the bar. */
  closed: ReadonlySet<string>;
  isOpen: boolean;
  triggerId: string | null;
  /** The chat that the panel shows, or that was begun in it. */
  activeId: string | undefined;
  /** Another key makes a fresh panel. */
  panel: { chatId: string | undefined; key: number };
}

export const CLOSED_BAR: BarState = {
  closed: new Set(),
  isOpen: false,
  triggerId: null,
  activeId: undefined,
  panel: { chatId: undefined, key: 0 },
};

const fresh = ({ panel }: BarState, chatId?: string): Pick<BarState, "activeId" | "panel"> => ({
  activeId: chatId,
  panel: { chatId, key: panel.key + 1 },
});

export interface PanelRequest {
  isOpen: boolean;
  triggerId: string | null;
  /** The chat of the trigger; none for that of a new chat. */
  chatId: string | undefined;
  /** The trigger itself was pressed. */
  isPress: boolean;
}

/** A member who asks for a new chat while the panel shows another one gets the new chat; the panel stays open. */
export const asksForNewChat = (state: BarState, { isOpen, isPress, chatId }: PanelRequest): boolean =>
  !isOpen && isPress && chatId === undefined && state.activeId !== undefined;

export function changePanel(state: BarState, request: PanelRequest): BarState {
  if (asksForNewChat(state, request)) return { ...state, ...fresh(state) };
  if (!request.isOpen) return { ...state, isOpen: false };
  return { ...state, isOpen: true, triggerId: request.triggerId, ...fresh(state, request.chatId) };
}

export const closeChat = (state: BarState, chatId: string): BarState => ({
  ...state,
  closed: new Set([...state.closed, chatId]),
  isOpen: state.isOpen && chatId !== state.activeId,
});
