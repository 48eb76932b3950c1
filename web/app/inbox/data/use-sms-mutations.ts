import { api } from "@velto/backend/convex/_generated/api";
import { useMutation } from "convex/react";
import { useMemo } from "react";
import { optimistic } from "@/lib/data/optimistic";
import { usePlaceText } from "@/lib/data/use-place-order";
import { optimisticallyArchive, optimisticallySyncSmsRead, optimisticallyUpdateEmail } from "./inbox-cache";

const showRead = optimistic(optimisticallySyncSmsRead);
const showArchived = optimistic(optimisticallyArchive);
const showEmail = optimistic(optimisticallyUpdateEmail);

/** All writes of text messages. They fail with the function's own sentence. */
export function useSmsMutations() {
  const create = useMutation(api.sms.create);
  const send = useMutation(api.sms.send);
  const placeText = usePlaceText();
  const retry = useMutation(api.sms.retry);
  const retrySetup = useMutation(api.sms.retrySetup);
  const saveDraft = useMutation(api.sms.saveDraft);
  const generateUploadUrl = useMutation(api.sms.generateUploadUrl);
  const registerAttachment = useMutation(api.sms.registerAttachment);
  const setArchived = useMutation(api.sms.setArchived);
  const syncRead = useMutation(api.sms.syncRead);
  return useMemo(
    () => ({
      create,
      send,
      placeText,
      retry,
      retrySetup,
      saveDraft,
      generateUploadUrl,
      registerAttachment,
      setArchived: setArchived.withOptimisticUpdate(showArchived),
      syncRead: syncRead.withOptimisticUpdate(showRead),
    }),
    [
      create,
      send,
      placeText,
      retry,
      retrySetup,
      saveDraft,
      generateUploadUrl,
      registerAttachment,
      setArchived,
      syncRead,
    ],
  );
}
export type SmsMutations = ReturnType<typeof useSmsMutations>;

export function useUpdateEmailInboxState() {
  const update = useMutation(api.emailThreads.updateInboxState);
  return useMemo(() => update.withOptimisticUpdate(showEmail), [update]);
}
