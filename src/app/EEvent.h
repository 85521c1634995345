#pragma once

// Events of the app's bus. Scripts know them by name and by number, so both keep their spelling, odd ones too.

#include "core/Type.h"

// clang-format off
ENUM_TYPE(EEvent,
    // Screen events
    UI_ShowMainUI = 0, UI_HideAllUI = 1, UI_Show = 2, UI_Hide = 3, UI_Toggle = 4, UI_ReqOriginal = 5, UI_Remove = 6,
    UI_MuliShow = 7, UI_MuliHide = 8, UI_OnOriginal = 9, UI_OnCreated = 10, UI_ShowPreUpdate = 11,
    UI_ShowAfterUpdate = 12, UI_HideAfter = 20, MessageBox = 21, Notice = 22, Notice_Effect = 23, CoinChanged = 24,
    ConsumeDiamond = 25,
    // Controller events
    CTRL_Update = 1000, CTRL_ReturnHome = 1001, CTRL_LogicInit = 1002, CTRL_Hide_FrameFront_Top = 1003,
    CTRL_Show_FrameFront_Top = 1004, CTRL_InputRoleNameCompleted = 1005, CTRL_Show_FrameFront_Diamind = 1006,
    CTRL_Hide_FrameFront_Diamind = 1007, CTRL_SelectModel_Open = 1009, RefreshMsgReadState = 1062,
    ConditionChange = 1063, Button_Play = 1080, Button_Activity = 1081, CTRL_Reset_Book = 1108,
    CTRL_Reset_Chapter = 1109, CTRL_ShowChapterCompleted = 1110, CTRL_Show_LoadingBookCompleted = 1111,
    // Refresh events
    Refresh_Title = 1400, Refresh_Reddot = 1410, Refresh_Entry = 1411, Refresh_Activity = 1450,
    Refresh_Activity_SignIn = 1451, Refresh_Activity_Invite = 1453,
    // Book events
    Book_Refresh_Library = 1500, Book_Refresh_Detail = 1501, Book_Refresh_FinalReading = 1502,
    Book_Refresh_First = 1503, Book_Refresh_Recommend = 1504, Book_Refresh_Achievement = 1505,
    Book_Refresh_Collect = 1506, Book_Refresh_Comment = 1507, Book_Refresh_Preview = 1508, Book_BuyDayPass = 1509,
    Book_Refresh_Category = 1510, Book_Refresh_Categories = 1511, Book_Refresh_TodayRecommentContent = 1512,
    Book_Refresh_History = 1513, Book_Refresh_CommentAdditional = 1514, Book_Refresh_Mail = 1515,
    // Window events
    Window_Close = 1600, Change_UIMatchToHeight = 1601,
    // Load schedule
    Schedule = 1900,
    // Stage events
    Stage_Begin = 2000, Stage_Pause = 2001, Stage_Resume = 2002, Stage_End = 2003, Stage_CurActionCompleted = 2004,
    Stage_NextAction = 2005, Stage_JumpKeyAction = 2006, Stage_OnClick = 2007, Stage_FrontAction = 2008,
    Stage_RunNode = 2010, Stage_DownloadCompleted = 2011, Stage_LoadABCompleted = 2012,
    Stage_PreLoadABObjectCompleted = 2013, Stage_GetChapterCompleted = 2014, Stage_Chapters_Continue = 2051,
    Stage_Action_BranchOW_AddDiamond = 2060, Stage_Chapters_ShowFreeActivity = 2061,
    // Resource and start-up events
    Res_BookLoaded = 3001, Res_BookInitComplete = 3001, Res_UpdateXmlComplete = 3002, Res_IsReady = 3003,
    Version_CheckOk = 3004, TipMsgGetOk = 3005, Res_DownloadImageComplate = 3006, Res_CacheImageLoadedMem = 3007,
    // User events
    GoogleLogin = 4001, GoogleSignOut = 4002, FaceBookLogin = 4003, FaceBookSignOut = 4004, RefreshUserData = 4005,
    RefreshUserHeader = 4006, RefreshUserInfo = 4007, RefreshUserPositon = 4008, SendToServerUserInfo = 4009,
    GetBookInfoCompleted = 4010, RefreshUserComment = 4011, RefreshUserCollect = 4012, RefreshUserGiveLike = 4013,
    RefreshUserItem = 4014, RefreshUserBag = 4015, RefreshGameFont = 4016, RefreshGameFontSpeed = 4017,
    CheckUserPayState = 4018,
    // Network events
    Net_Connect_Ret = 10000, Net_Close_Ret = 10001, Net_ReConnect_Success = 10002,
    // Preview events
    PreView_SelectCharacter = 10003, PreView_FrontChar = 10004, PreView_NextChar = 10005, PreView_SelectBook = 10006,
    PreView_LoadBookInfoComplate = 10007, PreView_DownloadBookListComplate = 10008,
    PreView_DownloadBookInfoComplate = 10009, PreView_DownloadCharcterInfoComplate = 10010,
    PreView_DownloadCharacterTexComplate = 10011, PreView_SelectScene = 10012, PreView_FrontScene = 10013,
    PreView_NextScene = 10014, PreView_DownloadSceneTexComplate = 10015, End = 10016)
// clang-format on
