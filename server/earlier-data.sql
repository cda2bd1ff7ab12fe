-- The database of an early version, with a little of everything. It stays as it is: whatever comes later has to open it.

CREATE TABLE migrations (
  name text primary key,
  at bigint not null
);
insert into "migrations" ("name", "at") values
  ('sessions', 1771905600000),
  ('users', 1771905600000),
  ('service accounts', 1771905600000),
  ('privacy', 1771905600000),
  ('sms codes', 1771905600000),
  ('blocks', 1771905600000),
  ('friends', 1771905600000),
  ('teams', 1771905600000),
  ('team join actions', 1771905600000),
  ('events in one sequence', 1771905600000),
  ('messages', 1771905600000),
  ('conversations', 1771905600000),
  ('marks on messages', 1771905600000),
  ('hiding', 1771905600000),
  ('push subscriptions', 1771905600000),
  ('files', 1771905600000);

CREATE TABLE "sessions" (
  "id" integer primary key autoincrement,
  "tokenHash" text not null unique,
  "imTokenHash" text not null unique,
  "accountId" text not null,
  "deviceId" text not null,
  "deviceKind" text not null,
  "expiresAt" bigint not null
);
insert into "sessions" ("id", "tokenHash", "imTokenHash", "accountId", "deviceId", "deviceKind", "expiresAt") values
  (1, 'os3e6ZJxbVIh5ZZl5bNYqUb0CgKFdYWE7VhCklbYmPs', 'imGM9JjjBljJUj0iqdgHiNO5YRVN8FJX3l0jEU9NKuQ', '200000001', 'device of 200000001', 'web', 1774497600000),
  (2, 'FWHA6GS6smEyR4XIgzb-q_lYlwaXFfZwKBm3j41m8OQ', 'xeaSt98xVhQnf1S1Fu7SBc8xSlYeN6TVHTSKrbVochA', '200000002', 'device of 200000002', 'web', 1774497600000);

CREATE TABLE "users" (
  "id" text primary key,
  "phone" text unique,
  "passwordHash" text not null,
  "name" text not null,
  "avatar" text default '' not null,
  "sign" text default '' not null,
  "gender" integer default 0 not null,
  "email" text default '' not null,
  "birthday" text default '' not null,
  "extension" text default '{}' not null,
  "status" integer default 0 not null,
  "vipUntil" bigint,
  "cancelAskedAt" bigint,
  "createdAt" bigint not null,
  "updatedAt" bigint not null
);
insert into "users" ("id", "phone", "passwordHash", "name", "avatar", "sign", "gender", "email", "birthday", "extension", "status", "vipUntil", "cancelAskedAt", "createdAt", "updatedAt") values
  ('100000', null, '', '系统消息', '', '', 0, '', '', '{}', 0, null, null, 1771905600000, 1771905600000),
  ('100010', null, '', 'Tovrel客服', '', '', 0, '', '', '{}', 0, null, null, 1771905600000, 1771905600000),
  ('200000001', '13800000001', 'scrypt$16384$8$1$l-36xq9mFk7GPqjAwTsXkQ$uoVi9VydH47Atr3PXZhOpmBQoZ2Lgc_ZxjGP5XytOB0', '林小满', '', '山在那里', 2, 'xiaoman@example.com', '1998-05-20', '{"tags":["爬山"]}', 0, 1798761600000, null, 1771905600000, 1771905720000),
  ('200000002', '13800000002', 'scrypt$16384$8$1$l-36xq9mFk7GPqjAwTsXkQ$uoVi9VydH47Atr3PXZhOpmBQoZ2Lgc_ZxjGP5XytOB0', '周一鸣', '', '', 0, '', '', '{}', 0, null, null, 1771905600000, 1771905600000),
  ('200000003', '13800000003', 'scrypt$16384$8$1$l-36xq9mFk7GPqjAwTsXkQ$uoVi9VydH47Atr3PXZhOpmBQoZ2Lgc_ZxjGP5XytOB0', '陈可可', '', '', 0, '', '', '{}', 0, null, 1772771040001, 1771905600000, 1771905600000);

CREATE TABLE "privacy" (
  "accountId" text primary key,
  "accountSearchEnabled" integer not null,
  "phoneSearchEnabled" integer not null,
  "qrAddFriendEnabled" integer not null,
  "circleAddFriendEnabled" integer not null,
  "filterAd" integer not null,
  "forbidSaveAlbum" integer not null,
  "forbidAddFriend" integer not null,
  "rejectFriendBroadcast" integer not null,
  "forbidAvCall" integer not null,
  "addFriendMode" integer not null
);
insert into "privacy" ("accountId", "accountSearchEnabled", "phoneSearchEnabled", "qrAddFriendEnabled", "circleAddFriendEnabled", "filterAd", "forbidSaveAlbum", "forbidAddFriend", "rejectFriendBroadcast", "forbidAvCall", "addFriendMode") values
  ('200000001', 1, 0, 1, 1, 1, 0, 0, 0, 1, 0);

CREATE TABLE "smsCodes" (
  "phone" text not null,
  "purpose" text not null,
  "codeHash" text not null,
  "tries" integer not null,
  "sentAt" bigint not null,
  "expiresAt" bigint not null,
  constraint "smsCodesKey" primary key ("phone", "purpose")
);

CREATE TABLE "blocks" (
  "accountId" text not null,
  "blockedId" text not null,
  "at" bigint not null,
  constraint "blocksKey" primary key ("accountId", "blockedId")
);
insert into "blocks" ("accountId", "blockedId", "at") values
  ('200000002', '200000003', 1771905900000);

CREATE TABLE "friends" (
  "accountId" text not null,
  "friendId" text not null,
  "alias" text not null,
  "extension" text not null,
  "createdAt" bigint not null,
  "updatedAt" bigint not null,
  constraint "friendsKey" primary key ("accountId", "friendId")
);
insert into "friends" ("accountId", "friendId", "alias", "extension", "createdAt", "updatedAt") values
  ('200000002', '200000001', '', '', 1771905660000, 1771905660000),
  ('200000001', '200000002', '一鸣', '', 1771905660000, 1771905720000);

CREATE TABLE "friendApplications" (
  "id" integer primary key autoincrement,
  "accountId" text not null,
  "applicantId" text not null,
  "recipientId" text not null,
  "operatorId" text not null,
  "postscript" text not null,
  "status" integer not null,
  "read" integer not null,
  "at" bigint not null
);
insert into "friendApplications" ("id", "accountId", "applicantId", "recipientId", "operatorId", "postscript", "status", "read", "at") values
  (1, '200000002', '200000002', '200000001', '200000001', '我是一鸣', 1, 1, 1771905600000),
  (2, '200000001', '200000002', '200000001', '200000001', '我是一鸣', 1, 1, 1771905600000),
  (3, '200000003', '200000003', '200000001', '200000003', '一起爬过山', 0, 1, 1772770980001),
  (4, '200000001', '200000003', '200000001', '200000003', '一起爬过山', 0, 0, 1772770980001);

CREATE TABLE "teams" (
  "id" text primary key,
  "name" text not null,
  "avatar" text default '' not null,
  "intro" text default '' not null,
  "announcement" text default '' not null,
  "ownerId" text not null,
  "memberLimit" integer not null,
  "joinMode" integer default 0 not null,
  "agreeMode" integer default 1 not null,
  "inviteMode" integer default 0 not null,
  "updateInfoMode" integer default 0 not null,
  "updateExtensionMode" integer default 0 not null,
  "chatBannedMode" integer default 0 not null,
  "extension" text default '{}' not null,
  "createdAt" bigint not null,
  "updatedAt" bigint not null,
  "dismissedAt" bigint,
  "bannedAt" bigint
);
insert into "teams" ("id", "name", "avatar", "intro", "announcement", "ownerId", "memberLimit", "joinMode", "agreeMode", "inviteMode", "updateInfoMode", "updateExtensionMode", "chatBannedMode", "extension", "createdAt", "updatedAt", "dismissedAt", "bannedAt") values
  ('3000000001', '周末爬山', '', '', '带好水', '200000001', 200, 1, 1, 0, 0, 0, 0, '{}', 1771906680000, 1771906800000, null, null);

CREATE TABLE "teamMembers" (
  "teamId" text not null,
  "accountId" text not null,
  "role" integer default 0 not null,
  "nick" text default '' not null,
  "chatBanned" integer default 0 not null,
  "inviterId" text default '' not null,
  "joinedAt" bigint not null,
  "updatedAt" bigint not null,
  constraint "teamMembersKey" primary key ("teamId", "accountId")
);
insert into "teamMembers" ("teamId", "accountId", "role", "nick", "chatBanned", "inviterId", "joinedAt", "updatedAt") values
  ('3000000001', '200000001', 1, '', 0, '', 1771906680000, 1771906680000),
  ('3000000001', '200000002', 2, '领队', 0, '200000001', 1771906680000, 1771906800000);

CREATE TABLE "teamJoinActions" (
  "id" integer primary key autoincrement,
  "teamId" text not null,
  "type" integer not null,
  "status" integer not null,
  "joinerId" text not null,
  "fromId" text not null,
  "toId" text not null,
  "postscript" text not null,
  "at" bigint not null,
  "updatedAt" bigint not null
);
insert into "teamJoinActions" ("id", "teamId", "type", "status", "joinerId", "fromId", "toId", "postscript", "at", "updatedAt") values
  (1, '3000000001', 0, 0, '200000003', '200000003', '', '带上我', 1772770860001, 1772770860001),
  (2, '3000000001', 0, 0, '200000003', '200000003', '', '再问一次', 1772770920001, 1772770920001);

CREATE TABLE "clearedTeamJoinActions" (
  "accountId" text primary key,
  "upTo" integer not null
);
insert into "clearedTeamJoinActions" ("accountId", "upTo") values
  ('200000001', 1);

CREATE TABLE "events" (
  "seq" integer primary key,
  "accountId" text not null,
  "event" text not null,
  "data" text not null,
  "at" bigint not null
);
insert into "events" ("seq", "accountId", "event", "data", "at") values
  (54, '200000002', 'onConversationChanged', '{"conversations":[{"conversationId":"200000002|2|3000000001","type":2,"name":"周末爬山","avatar":"","mute":true,"stickTop":false,"lastMessage":{"messageClientId":"m13","messageServerId":"52","conversationType":2,"senderId":"200000001","receiverId":"3000000001","createTime":1771906800001,"messageType":0,"text":"都到了吗？","messageConfig":{"readReceiptEnabled":true},"serverExtension":"{\"senderVip\":1,\"vip\":1,\"senderHasPretty\":0}"},"unreadCount":1,"sortOrder":1771906800001,"createTime":1771906680000,"updateTime":1771906800001,"clearedUpTo":0,"readTime":0}]}', 1771906860000),
  (55, '200000001', 'onReceiveTeamJoinActionInfo', '{"action":{"actionType":0,"actionStatus":0,"teamId":"3000000001","operatorAccountId":"200000003","fromAccountId":"200000003","targetAccountId":"","postscript":"带上我","timestamp":1772770860001,"updateTimestamp":1772770860001,"serverId":"1","read":false}}', 1772770860001),
  (56, '200000002', 'onReceiveTeamJoinActionInfo', '{"action":{"actionType":0,"actionStatus":0,"teamId":"3000000001","operatorAccountId":"200000003","fromAccountId":"200000003","targetAccountId":"","postscript":"带上我","timestamp":1772770860001,"updateTimestamp":1772770860001,"serverId":"1","read":false}}', 1772770860001),
  (57, '200000001', 'onReceiveTeamJoinActionInfo', '{"action":{"actionType":0,"actionStatus":0,"teamId":"3000000001","operatorAccountId":"200000003","fromAccountId":"200000003","targetAccountId":"","postscript":"再问一次","timestamp":1772770920001,"updateTimestamp":1772770920001,"serverId":"2","read":false}}', 1772770920001),
  (58, '200000002', 'onReceiveTeamJoinActionInfo', '{"action":{"actionType":0,"actionStatus":0,"teamId":"3000000001","operatorAccountId":"200000003","fromAccountId":"200000003","targetAccountId":"","postscript":"再问一次","timestamp":1772770920001,"updateTimestamp":1772770920001,"serverId":"2","read":false}}', 1772770920001),
  (59, '200000003', 'onFriendAddApplication', '{"application":{"applicantAccountId":"200000003","recipientAccountId":"200000001","operatorAccountId":"200000003","postscript":"一起爬过山","status":0,"timestamp":1772770980001,"read":true}}', 1772770980001),
  (60, '200000001', 'onFriendAddApplication', '{"application":{"applicantAccountId":"200000003","recipientAccountId":"200000001","operatorAccountId":"200000003","postscript":"一起爬过山","status":0,"timestamp":1772770980001,"read":false}}', 1772770980001);

CREATE TABLE "messages" (
  "id" integer primary key,
  "chat" text not null,
  "createTime" bigint not null,
  "senderId" text not null,
  "receiverId" text not null,
  "clientId" text not null,
  "type" integer not null,
  "text" text not null,
  "rest" text not null,
  "asLast" integer not null,
  "errorCode" integer,
  "revokedBy" text
);
insert into "messages" ("id", "chat", "createTime", "senderId", "receiverId", "clientId", "type", "text", "rest", "asLast", "errorCode", "revokedBy") values
  (7, '1|200000001|200000002', 1771905660000, '200000002', '200000001', '01a2cc28f4633727a2fbe863f21ede5c00c9', 0, '我是一鸣', '{"messageConfig":{"unreadEnabled":false}}', 1, null, null),
  (8, '1|200000001|200000002', 1771905660001, '200000001', '200000002', '01a2cc28f467fb7d0db6fa36240f5369fcb2', 0, '我们已经是好友了，现在可以开始聊天了', '{}', 1, null, null),
  (13, '1|200000001|200000002', 1771905960000, '200000001', '200000002', 'm1', 0, '早上好', '{"serverExtension":"{\"senderVip\":1,\"vip\":1,\"senderHasPretty\":0}"}', 1, null, null),
  (15, '1|200000001|200000002', 1771906020000, '200000001', '200000002', 'm2', 0, '周末去爬山吗？', '{"serverExtension":"{\"senderVip\":1,\"vip\":1,\"senderHasPretty\":0}"}', 1, null, null),
  (16, '1|200000001|200000002', 1771906080000, '200000002', '200000001', 'm3', 0, '好啊', '{"threadReply":{"senderId":"200000001","receiverId":"200000002","messageClientId":"m2","messageServerId":"15","conversationType":1,"createTime":1771906020000},"serverExtension":"{\"senderVip\":0,\"vip\":0,\"senderHasPretty\":0}"}', 1, null, null),
  (17, '1|200000001|200000002', 1771906140000, '200000001', '200000002', 'm4', 1, '', '{"attachment":{"url":"/files/message/202602/summit.png","name":"山顶.png","ext":"png","size":104,"width":3,"height":2},"serverExtension":"{\"senderVip\":1,\"vip\":1,\"senderHasPretty\":0}"}', 1, null, null),
  (18, '1|200000001|200000002', 1771906200000, '200000001', '200000002', 'm5', 2, '', '{"attachment":{"url":"/files/message/202602/voice.webm","name":"voice.webm","ext":"webm","size":1000,"duration":3000},"serverExtension":"{\"senderVip\":1,\"vip\":1,\"senderHasPretty\":0}"}', 1, null, null),
  (19, '1|200000001|200000002', 1771906260000, '200000001', '200000002', 'm6', 3, '', '{"attachment":{"url":"/files/message/202602/summit.mp4","name":"summit.mp4","ext":"mp4","size":1000,"width":720,"height":1280,"duration":9000},"serverExtension":"{\"senderVip\":1,\"vip\":1,\"senderHasPretty\":0}"}', 1, null, null),
  (20, '1|200000001|200000002', 1771906320000, '200000001', '200000002', 'm7', 6, '', '{"attachment":{"url":"/files/message/202602/route.gpx","name":"route.gpx","ext":"gpx","size":1000},"serverExtension":"{\"senderVip\":1,\"vip\":1,\"senderHasPretty\":0}"}', 1, null, null),
  (21, '1|200000001|200000002', 1771906380000, '200000002', '200000001', 'm8', 4, '香山公园东门', '{"serverExtension":"{\"senderVip\":0,\"vip\":0,\"senderHasPretty\":0}"}', 1, null, null),
  (22, '1|200000001|200000002', 1771906440000, '200000002', '200000001', 'm9', 100, '', '{"attachment":{"type":102,"data":{"title":"集合","content":"八点"}},"serverExtension":"{\"senderVip\":0,\"vip\":0,\"senderHasPretty\":0}"}', 1, null, null),
  (25, '1|200000001|200000002', 1771906500000, '200000002', '200000001', 'm10', 0, '', '{}', 1, null, '200000002'),
  (30, '1|200000001|200000002', 1771906560000, '200000002', '200000001', 'm11', 0, '旧地址', '{"serverExtension":"{\"senderVip\":0,\"vip\":0,\"senderHasPretty\":0}"}', 1, null, null),
  (33, '1|200000001|200000002', 1771906620000, '200000001', '200000002', 'm12', 0, '明天见', '{"serverExtension":"{\"senderVip\":1,\"vip\":1,\"senderHasPretty\":0}"}', 1, null, null),
  (43, '2|3000000001', 1771906680000, '200000001', '3000000001', '01a2cc28f62fb523b6c488a42ce4d5399afe', 5, '', '{"attachment":{"type":0,"targetIds":["200000002"]}}', 1, null, null),
  (46, '2|3000000001', 1771906740000, '200000001', '3000000001', '01a2cc28f641df73f5e44056491ade3fcd74', 5, '', '{"attachment":{"type":7,"targetIds":["200000002"]}}', 1, null, null),
  (49, '2|3000000001', 1771906800000, '200000001', '3000000001', '01a2cc28f64708e6d73a70ed10507780caa5', 5, '', '{"attachment":{"type":3,"targetIds":[],"updatedTeamInfo":{"announcement":"带好水","joinMode":1}}}', 1, null, null),
  (52, '2|3000000001', 1771906800001, '200000001', '3000000001', 'm13', 0, '都到了吗？', '{"messageConfig":{"readReceiptEnabled":true},"serverExtension":"{\"senderVip\":1,\"vip\":1,\"senderHasPretty\":0}"}', 1, null, null),
  (61, '1|200000001|200000002', 1772771100001, '200000001', '200000002', 'm14', 0, '还记得我吗？', '{"serverExtension":"{\"senderVip\":1,\"vip\":1,\"senderHasPretty\":0}"}', 1, null, null);

CREATE TABLE "conversations" (
  "chat" text not null,
  "accountId" text not null,
  "type" integer not null,
  "target" text not null,
  "listed" integer not null,
  "stickTop" integer default 0 not null,
  "mute" integer default 0 not null,
  "unread" integer default 0 not null,
  "clearedUpTo" bigint default 0 not null,
  "readTime" bigint default 0 not null,
  "receiptTime" bigint default 0 not null,
  "createdAt" bigint not null,
  "updatedAt" bigint not null,
  constraint "conversationsKey" primary key ("chat", "accountId")
) without rowid;
insert into "conversations" ("chat", "accountId", "type", "target", "listed", "stickTop", "mute", "unread", "clearedUpTo", "readTime", "receiptTime", "createdAt", "updatedAt") values
  ('1|200000001|200000002', '200000001', 1, '200000002', 1, 0, 0, 4, 0, 0, 0, 1771905660000, 1771905660000),
  ('1|200000001|200000002', '200000002', 1, '200000001', 1, 1, 0, 1, 1771905960000, 1771906620000, 1771906620000, 1771905660000, 1771905960000),
  ('2|3000000001', '200000001', 2, '3000000001', 1, 0, 0, 0, 0, 0, 0, 1771906680000, 1771906680000),
  ('2|3000000001', '200000002', 2, '3000000001', 1, 0, 1, 1, 0, 0, 0, 1771906680000, 1771906680000);

CREATE TABLE "hiddenMessages" (
  "accountId" text not null,
  "messageId" integer not null,
  constraint "hiddenMessagesKey" primary key ("messageId", "accountId")
) without rowid;
insert into "hiddenMessages" ("accountId", "messageId") values
  ('200000001', 30);

CREATE TABLE "pins" (
  "messageId" integer primary key,
  "chat" text not null,
  "operatorId" text not null,
  "at" bigint not null
);
insert into "pins" ("messageId", "chat", "operatorId", "at") values
  (15, '1|200000001|200000002', '200000001', 1771906500000);

CREATE TABLE "teamReceipts" (
  "messageId" integer not null,
  "accountId" text not null,
  constraint "teamReceiptsKey" primary key ("messageId", "accountId")
) without rowid;
insert into "teamReceipts" ("messageId", "accountId") values
  (52, '200000002');

CREATE TABLE "dndConfigs" (
  "accountId" text primary key,
  "config" text not null
);
insert into "dndConfigs" ("accountId", "config") values
  ('200000001', '{"showDetail":true,"dndOn":true,"fromH":23,"fromM":0,"toH":7,"toM":0}');

CREATE TABLE "hiding" (
  "accountId" text not null,
  "hiddenFrom" text not null,
  constraint "hidingKey" primary key ("accountId", "hiddenFrom")
);
insert into "hiding" ("accountId", "hiddenFrom") values
  ('200000001', '200000003');

CREATE TABLE "pushSubscriptions" (
  "sessionId" integer primary key references "sessions" ("id") on delete cascade,
  "endpoint" text not null unique,
  "p256dh" text not null,
  "auth" text not null,
  "language" text not null,
  "utcOffset" integer not null
);
insert into "pushSubscriptions" ("sessionId", "endpoint", "p256dh", "auth", "language", "utcOffset") values
  (2, 'https://fcm.googleapis.com/fcm/send/bens-phone', 'BKkalEZyPPit6yY-fyw0kfYoRCQOK2yrcX33PYko74fJWbuFi-DX-acN-J2SuWkD4FW_FDEBfW3wZ190nTIIWWs', 'c2l4dGVlbiBieXRlcyBvaw', 'zh', 480);

CREATE TABLE "files" (
  "key" text primary key,
  "type" text not null,
  "size" bigint not null,
  "ownerId" text not null,
  "createdAt" bigint not null
);
insert into "files" ("key", "type", "size", "ownerId", "createdAt") values
  ('message/202602/summit.png', 'image/png', 104, '200000001', 1771906140000);

CREATE INDEX "sessionsByAccount" on "sessions" ("accountId");
CREATE INDEX "sessionsByEnd" on "sessions" ("expiresAt");
CREATE INDEX "usersByCancellation" on "users" ("cancelAskedAt");
CREATE INDEX "friendApplicationsByAccount" on "friendApplications" ("accountId", "id");
CREATE INDEX "friendApplicationsByPair" on "friendApplications" ("applicantId", "recipientId");
CREATE INDEX "friendApplicationsByAge" on "friendApplications" ("status", "at");
CREATE INDEX "teamMembersByAccount" on "teamMembers" ("accountId");
CREATE INDEX "teamJoinActionsByTeam" on "teamJoinActions" ("teamId", "status");
CREATE INDEX "teamJoinActionsByReceiver" on "teamJoinActions" ("toId");
CREATE INDEX "teamJoinActionsByAge" on "teamJoinActions" ("status", "at");
CREATE INDEX "eventsByAccount" on "events" ("accountId", "seq");
CREATE UNIQUE INDEX "messagesInOrder" on "messages" ("chat", "createTime");
CREATE UNIQUE INDEX "messagesOnce" on "messages" ("clientId", "senderId");
CREATE INDEX "conversationsByAccount" on "conversations" ("accountId");
CREATE INDEX "pinsByChat" on "pins" ("chat");
CREATE INDEX "filesByOwner" on "files" ("ownerId");
