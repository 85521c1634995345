#pragma once

// The app's panels, the layers on which they lie, and the ways in which they open. The name of a panel's value is the
// name of its controller, of its layout and of its object in the scene. Scripts and servers know the numbers.

#include <string>

#include "core/Enum.h"

namespace UI {

// clang-format off
ENUM_TYPE(EUIPanel,
    Null = 0, UIMain = 1, UIBookCover = 2, UIChapterCompleted = 3, UIBookCompleted = 4, UIChapterReward = 5,
    UIFrameFront = 6, UISet = 8, UISetInGame = 9, UIMessageBox = 10, UISelectModel = 11, UILoadingBook = 12,
    UIGameLoading = 13, UIClick = 14, UITips = 15, UIReward = 16, UIRewardWithEffect = 17, UIReset = 18,
    UIPhoneSocial = 20, UIAchievement = 21, UIHistoryBack = 22, UIBookMore = 23, UITimeLimitFreeDiamond = 24,
    UIBookAll = 25, UIComment = 26, UICommentSubmit = 27, UICommentAdditional = 28, UILogin = 29, UIRecommend = 31,
    UIChoiceHead = 32, UIViewEdit = 33, UIViewEditPos = 34, UINotice = 35, UIWaitting = 36, UIWaittingWhite = 37,
    UICheckVersion = 38, UIMsgReward = 39, UIUserAgreementAndPrivacyPolicy = 41, UIDayTicketFree = 42,
    UIActivity = 43, UIDebuger = 45, UIConfirmChapterVersion = 46, UIEvaluate = 47, UIBookPreview = 48,
    UISignIn = 49, UIRecommentContent = 51, UIBookCommingSoon = 52, UIExitRecommend = 53, UIPauseRecommend = 54,
    UIPauseAndRecommend = 55, UIChangeFont = 56, UIHotFixTestMono = 57, UIQuickBag = 58, UIConversionCode = 59,
    UIUserCollect = 60, UIUserComment = 61, UIUserGiveLike = 62, UIHelp = 63, UIUserServerAgreePanel = 64,
    UIMyBag = 65, UIItemInfo = 66, UICommentInteraction = 68, UIMail = 69, UIInvite = 70, Count = 71)
// clang-format on

// From the lowest to the highest. Null leaves the choice to the view.
ENUM_TYPE(PanelType, Null = 0, Bottom = 1, Base = 2, Window = 3, Widget = 4, Top = 5, Count = 6)

ENUM_TYPE(UIShowType, Null = 0, JellyElasticity = 1, LeftToRight = 2, RightToLeft = 3, AnimationScale = 4,
          AnimationShift = 5, AnimationFade = 6)

ENUM_TYPE(NoticeType, Stay = 0, Fade = 1, Move = 2)

inline std::string NameOf(EUIPanel panel) { return std::string(core::EnumName(panel)); }

}  // namespace UI
