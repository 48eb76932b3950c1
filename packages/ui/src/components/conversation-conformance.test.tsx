import type { ReactElement } from "react";
import { describeConformance } from "../testing/conformance";
import {
  Attachment,
  AttachmentAction,
  AttachmentContent,
  AttachmentGroup,
  AttachmentMedia,
  AttachmentTitle,
} from "./attachment";
import { Bubble, BubbleContent, BubbleGroup, BubbleReactions } from "./bubble";
import { CodeBlock, CodeBlockActions, CodeBlockHeader } from "./code-block";
import { Marker, MarkerContent, MarkerIcon } from "./marker";
import { Message, MessageContent, MessageFooter, MessageGroup, MessageHeader } from "./message";
import {
  MessageScroller,
  MessageScrollerButton,
  MessageScrollerContent,
  MessageScrollerItem,
  MessageScrollerProvider,
  MessageScrollerViewport,
} from "./message-scroller";

const inProvider = (part: ReactElement) => <MessageScrollerProvider>{part}</MessageScrollerProvider>;

describeConformance({
  Attachment: { part: <Attachment />, slot: "attachment", becomes: false },
  AttachmentAction: { part: <AttachmentAction />, slot: "attachment-action" },
  AttachmentContent: { part: <AttachmentContent />, slot: "attachment-content" },
  AttachmentGroup: { part: <AttachmentGroup />, slot: "attachment-group" },
  AttachmentMedia: { part: <AttachmentMedia />, slot: "attachment-media", becomes: false },
  AttachmentTitle: { part: <AttachmentTitle />, slot: "attachment-title" },
  Bubble: { part: <Bubble />, slot: "bubble", becomes: false },
  BubbleContent: { part: <BubbleContent />, slot: "bubble-content" },
  BubbleGroup: { part: <BubbleGroup />, slot: "bubble-group" },
  BubbleReactions: { part: <BubbleReactions />, slot: "bubble-reactions", becomes: false },
  CodeBlock: { part: <CodeBlock code="" language="text" />, slot: "code-block", becomes: false },
  CodeBlockActions: { part: <CodeBlockActions />, slot: "code-block-actions" },
  CodeBlockHeader: { part: <CodeBlockHeader />, slot: "code-block-header" },
  Marker: { part: <Marker />, slot: "marker" },
  MarkerContent: { part: <MarkerContent />, slot: "marker-content" },
  MarkerIcon: { part: <MarkerIcon />, slot: "marker-icon" },
  Message: { part: <Message />, slot: "message", becomes: false },
  MessageContent: { part: <MessageContent />, slot: "message-content" },
  MessageFooter: { part: <MessageFooter />, slot: "message-footer" },
  MessageGroup: { part: <MessageGroup />, slot: "message-group" },
  MessageHeader: { part: <MessageHeader />, slot: "message-header" },
  MessageScroller: { part: <MessageScroller />, slot: "message-scroller", inside: inProvider, becomes: false },
  MessageScrollerButton: { part: <MessageScrollerButton />, slot: "message-scroller-button", inside: inProvider },
  MessageScrollerContent: {
    part: <MessageScrollerContent />,
    slot: "message-scroller-content",
    inside: inProvider,
    becomes: false,
  },
  MessageScrollerItem: { part: <MessageScrollerItem />, slot: "message-scroller-item", becomes: false },
  MessageScrollerViewport: {
    part: <MessageScrollerViewport />,
    slot: "message-scroller-viewport",
    inside: inProvider,
    becomes: false,
  },
});
