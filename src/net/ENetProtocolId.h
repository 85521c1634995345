/*
 * Lists the messages as a single enumeration with explicit values, so that C++ code such as the
 * event log can write a name like SendStatisticsLog where a number is needed. MessageId.h declares
 * the same type ahead with int as its underlying type, and a header can thus hand a message on
 * without including this list; the two declarations have to agree on that type.
 */
#pragma once

// Messages between app and server. The numbers travel on the wire, and scripts know the names, odd ones too.

#include "core/Enum.h"

// The entries are in ascending order and each states its value, so a new one can go into its place
// without moving its neighbours. The numbers have gaps: BookFirst is 1021 and BookBuyDayTicket
// 1023. An entry without a value would take its predecessor's plus one, and a number used twice is
// no error in C++, but makes two names equal. Look for the number here before adding one. The last
// two entries, 9000 and 9001, stand far above the rest, which end at 1141.
ENUM_TYPE(ENetProtocolId, BookAll = 900, ServerLoginError = 1000, Login = 1001, BookShelf = 1002,
          BookInformation = 1003, LoginByThirdPlatform = 1004, UpdateCurProcess = 1005, LoadGame = 1006,
          ResetChapterByVersion = 1007, ChangeUserInfo = 1008, UpdatePlayerBank = 1009, ChapterCompleted = 1010,
          GetChapterText = 1011, PreSelectChapter = 1012, CheckChapterVersion = 1013, BookCollect = 1014, Reddot = 1015,
          BookResetProc = 1019, BookResetChapterProc = 1020, BookFirst = 1021, BookBuyDayTicket = 1023, BookBuy = 1024,
          CheckEnterGame = 1025, InitBookVariable = 1026, UpdateVariout = 1027, ADVideoForOption = 1028,
          ADVideoForOptionOver = 1029, SaveBranchOption = 1030, Activity = 1031, GetEvaluateInfo = 1032,
          SetEvaluateInfo = 1033, ActivitySurveyOpen = 1034, ActivitySurveyAward = 1035, BookPreviewGet = 1036,
          BookPreviewSubmit = 1037, ActivityAdvertisementAward = 1038, CheckVersion = 1040, Information = 1041,
          BookCommentSubmit = 1042, BookCommentDelete = 1043, BookComment = 1044, BookCommentAttitude = 1045,
          BookCommentReport = 1046, GetOfficalMsg = 1050, ReadOfficalMsgAndGetGift = 1052, SaveEndTag = 1053,
          BookAchievement = 1054, BookAchievementAward = 1055, Achievement = 1056, BookDayTicketRemaining = 1057,
          BookDayTicketFree = 1058, BindingPushCode = 1060, NetErrorLogin = 1061, BookPreviewCommentSubmit = 1062,
          BookPreviewCommentDelete = 1063, BookPreviewComment = 1064, BookPreviewCommentAttitude = 1065,
          BookPreviewCommentReport = 1066, ActivitySignIn = 1067, ActivitySignInAward = 1068,
          BookSearchRecommend = 1080, UploadSearchRecords = 1081, BookProgress = 1085, UserItemData = 1086,
          UserUseItem = 1087, BookCategories = 1090, BookCategoryList = 1091, BookToday = 1092,
          BookTodayRecommentContent = 1093, BookHistory = 1094, SendLoadGameLog = 1095, ConversionCode = 1096,
          GetRecommedBookData = 1097, BookCommentAdditional = 1100, BookCommentAdditionalSubmit = 1101,
          BookCommentAdditionalAttitude = 1102, BookCommentAdditionalDelete = 1103, BookCommentAdditionalReport = 1104,
          SendStatisticsLog = 1105, BookCommentDynamicList = 1106, BookCommentDynamicLikeList = 1107,
          BookCommentInteractList = 1108, ReddotInteract = 1109, BookReadEnd = 1110, MailStatus = 1111,
          MailAward = 1112, MailDelete = 1113, MailList = 1114, ActivityInvitedCode = 1115, ActivityInvite = 1116,
          ActivityInvitedTaskAward = 1117, ActivityInviterTaskAward = 1118, ActivityInviterProgressAward = 1119,
          ActivityInviteReddot = 1120, ChangeGameFont = 1121, BookAdData = 1122, BookCommentInformation = 1123,
          CheckSaveBranchOption = 1130, InformationList = 1141, RetCommonError = 9000, LoginByOtherDevice = 9001)
