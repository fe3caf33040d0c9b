import { ChatBillingErrorSlot } from '../billing/chat_billing_error_slot';
import { ChatApprovalCard } from '../cards/chat_approval_card';
import { ChatInputRequestCard } from '../cards/chat_input_request_card';
import { ChatMissionCard } from '../cards/chat_mission_card';
import { ChatTaskCard } from '../cards/chat_task_card';
import { ChatAudioStrip } from '../media/chat_audio_strip';
import { ChatFileCard } from '../media/chat_file_card';
import { ChatImageView } from '../media/chat_image_view';
import { ChatMusicCard } from '../media/chat_music_card';
import { ChatVideoCard } from '../media/chat_video_card';
import type { ChatMessageViews } from './message_views';

/** For `ChatMessageRow`: what shows each kind of message that is more than words. */
export const allMessageViews = {
  music: ChatMusicCard,
  sound: ChatAudioStrip,
  image: ChatImageView,
  file: ChatFileCard,
  billingError: ChatBillingErrorSlot,
  approvalCard: ChatApprovalCard,
  missionCard: ChatMissionCard,
  projectTaskCard: ChatTaskCard,
  inputRequest: ChatInputRequestCard,
  video: ChatVideoCard,
} satisfies Required<ChatMessageViews>;
