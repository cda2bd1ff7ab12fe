/** Values of the device. They stay when another account signs in. */
type DeviceKey =
  | 'ad_last_exit_time'
  | 'app_device_uuid'
  | 'circle_sticker_packs_v2'
  | 'circle_sticker_packs_v2_en'
  | 'circle_topics'
  | 'enable_safety_notice'
  | 'forced_update'
  | 'keyboard_height'
  | `last_advert_${string}`
  | 'notification_permission_prompted'
  | 'privacy_agreed'
  | 'ring_toggle'
  | 'teen_mode_enabled'
  | 'teen_mode_password'
  | 'teen_mode_tries'
  | 'uikit_language'
  | 'vibrate_toggle'
  | 'voice_to_text'

/** Values of the session. Each sign-in replaces them. */
type SessionKey = 'auth_token' | 'last_account_id' | 'saved_account_id' | 'saved_im_token'

/** Values that stay for their account: the key contains its id, or a conversation id, which begins with it. */
type KeyWithAccountId =
  | `announcement_${string}`
  | `broadcast_${string}`
  | `chat_draft_${string}`
  | `circle_draft_${string}`
  | `feedback_${string}`
  | `first_screen_${string}`
  | `new_solitaire_${string}`
  | `new_vote_${string}`
  | `peer_read_time_${string}`
  | `recent_forward${string}`
  | `watched_adverts_${string}`
  | `${string}_language`

/** Returns the keys of the account's other values. They are deleted when another account signs in. */
export const keysOfAccount = (accountId: string) =>
  [
    'chat_bubble_style_id',
    'circle_feed_ad_cache',
    `circle_feed_friends_${accountId}`,
    `circle_feed_square_${accountId}`,
    'custom_welcome_message',
    'privacy_settings_v1',
    'request_keys',
    'splash_adverts',
    'team_application_read_time',
  ] as const

export type StorageKey = DeviceKey | SessionKey | KeyWithAccountId | ReturnType<typeof keysOfAccount>[number]
