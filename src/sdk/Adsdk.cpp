/*
 * Picks the open flag that answers for an ad position, and names the class's members for
 * CLASS_MEMBERS.
 */
#include "sdk/Adsdk.h"

bool Adsdk::IsADOpen(AdPositon position) const {
    if (position == AdPositon::Activity) return activityIsOpen();
    if (position == AdPositon::Option) return optionIsOpen();
    // A value outside the two named positions counts as open.
    return true;
}

CLASS_MEMBERS(Adsdk, HotFix::ScriptBase, PROPERTY(instance), autoPlay, activityIsLoading, optionIsLoading,
              loadOverAction, currentPos, Init, PROPERTY(activityIsOpen), PROPERTY(optionIsOpen), IsADOpen, IsReady,
              LoadVideo, ShowVideo, Cleanad, VideoLoadOver, PlayOver, VideoClose)
