/*
 * Declares the cover's view and the controller that refreshes it when shown. The view keeps a
 * shared pointer to the library's book detail, and the Refresh methods turn that detail into
 * labels, pictures and one of six looks for the play button. The click handlers pass the reader's
 * wishes to BookLogic or BookScreens, and the results come back as events that lead to a new
 * refresh.
 */
#pragma once

// The cover of the current book: where the reader stands in it, and the button that reads on.

#include "app/EventManager.h"
#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "services/books/records/BookDetailInformation.h"
#include "ui/UICtrlBase.h"

// Pointers to these types are enough for the fields below; UIBookCover.cpp includes the full
// definitions.
class ItemLabel;
class ItemStar;
class KelSize;
class RenewableAsset;
class RenewableAudio;
class SimpleAnimation;
class TimerText;

class UIBookCover : public UIBase {
    // obj_default, obj_completed, obj_countdown, obj_normal, obj_costDiamond and
    // obj_costBookCoupons are the looks of the play button. A new look must also be added to the
    // list in ShowPlay, or it will not be switched off.
    CLASS_TYPE(UIBookCover)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, obj_favorite, obj_normal, obj_diamondFree, obj_completed,
                  obj_countdown, obj_achievement, obj_costDiamond, obj_costBookCoupons, obj_default, obj_iconA,
                  obj_iconB, obj_flowLight, obj_commentNumber),
                 (engine::Ref<SimpleAnimation>, animator), (engine::Ref<KelSize>, sams),
                 (engine::Ref<RenewableAsset>, asset_dynamic, asset_cover, asset_mask),
                 (engine::Ref<RenewableAudio>, audio_background),
                 (engine::Ref<engine::Image>, img_board, img_sign, img_backdrop),
                 (engine::Ref<engine::Label>, txt_bookName, txt_readTime, txt_progress, txt_chapterTitle,
                  txt_chapterDescription, txt_release, txt_message, txt_completed, txt_diamond, txt_bookcoupons,
                  txt_diamondFreeChapter),
                 (engine::Ref<TimerText>, txt_countdown), (engine::Ref<ItemStar>, star),
                 (std::vector<engine::Ref<ItemLabel>>, item_labels),
                 (engine::Ref<engine::Button>, btn_achievement, btn_collect, btn_message, btn_reset, btn_description,
                  btn_play, btn_retry, btn_close))

public:
    engine::SpriteRef defaultCover;  // what the layout gave the mask
    bool status_close = false;       // it slides away before the book is loaded
    bool active = false;             // the description is open
    // What the heart of the cover shows now; after a click it can run ahead of the library until
    // the next refresh.
    bool m_favorite = false;
    // Shared with BookLogic and replaced by Refresh. It can be null, which the public methods that
    // read it check.
    BookDetailRef m_book;

    // Brings everything up to date; the methods below renew single parts and rely on the m_book it
    // has set.
    void Refresh();
    void RefreshButtonStatus();
    void RefreshPlay(bool allowed);
    void RefreshPlay(CurrencyType costType, int value);  // as if this were the price
    void RefreshLabel();
    void RefreshCover(const BookInformation& book);
    void RefreshDescription();
    void SetActiveDescription(bool expandable);
    void RefreshCommentNumber(int number);
    void RefreshDiamondFreeChapter(const std::shared_ptr<BookExtraInformation>& period);
    void PlayMusic();

    void OnClickPlay();
    void OnClickRetry();
    void OnClickAchievement();
    void OnClickCollect();
    void OnClickMessage();
    void OnClickReset();
    void OnClickDescription();
    void OnClickClose() override;
    void EnterGame();
    void EnterGameNext();

protected:
    void OnCreate() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnFrame(float dt) override;

private:
    void OnEvent(int event, const EventArgs& args);
    // Needs m_book, as LookOf does; callers check it first.
    BookRef Record() const;
    void RefreshFacts();
    void RefreshFavorite();
    void LoadCover(const BookInformation& book);
    void FoldDescription();
    engine::Ref<engine::SceneObject> LookOf(CurrencyType costType) const;  // of the play button
    void ShowPlay(const engine::Ref<engine::SceneObject>& look, int price);

    // Both are cleared in OnDisable, so they hold for one opening.
    std::string shownCover, playedMusic;  // a refresh does not begin them anew
    float waited = 0;                     // seconds without the server's word on this book
};

class CtrlBookCover : public UI::UICtrlBase {
    CLASS_TYPE(CtrlBookCover)

public:
    engine::Ref<UIBookCover> view;

    // The parameter hides the member of the same name, hence this->view.
    void OnCreated(core::Object* view) override { KeepView(this->view, view); }
    void ShowBeforeUpdate() override;
};
