#pragma once

// The rows of all comment screens. A row shows a record of the store and keeps nothing of its own, so a list may give
// it another at any time. Its height follows its text, and includes the free space below its card.
//
// Names and texts are other readers': no tag in them is obeyed.

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "services/comments/Comment.h"
#include "ui/items/ItemBook.h"
#include "ui/lists/PrefabAndParent.h"

using CommentAction = core::Delegate<void(const CommentRef& comment)>;

class ItemCommentBase : public ItemBase {
    CLASS_TYPE(ItemCommentBase)
    CLASS_FIELDS((engine::Ref<engine::Image>, img_head), (engine::Ref<engine::Label>, txt_name, txt_time, txt_comment))

public:
    CommentRef comment;

    engine::RectTransform* rect() const { return &Transform(); }
    void Refresh(const CommentRef& comment);
    static std::string Number(int number);  // 999+

    virtual void RefreshComment(const std::string& content);
    virtual void RefreshAdditional(int number) {}
    virtual void RefreshAttitude() {}
    virtual void Adapt(float height);   // given that of its text
    virtual void TriggerAttribute() {}  // the reader's attitude has changed
    virtual void OnClickLaud();
    virtual void OnClickTrample();

private:
    void RefreshHead();
    void Vote(CommentAttitude pressed);

    std::optional<std::string> shownHead;
};

// A row with a like and a dislike.
class ItemCommentVoted : public ItemCommentBase {
    CLASS_TYPE(ItemCommentVoted)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_laudNumber, txt_trampleNumber),
                 (engine::Ref<engine::SceneObject>, obj_laud, obj_trample), (UI::PrefabAndParent, pap_laud),
                 (engine::Ref<engine::Button>, btn_laud, btn_trample))

public:
    engine::Color ownColor, restColor;  // of the count that has the reader's vote in it, and of the other

    void RefreshAttitude() override;
    void OnClickLaud() override;

protected:
    void OnCreate() override;
    virtual std::string Votes(int number) const { return Number(number); }
    // To the store, the server and the likes of the day. `thread`: of a reply, else 0.
    void TellAttitude(const std::string& bookID, int thread) const;
};

// Among the comments of a book.
class ItemComment : public ItemCommentVoted {
    CLASS_TYPE(ItemComment)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_number, txt_replyNumber),
                 (engine::Ref<engine::SceneObject>, obj_additional, foot),
                 (engine::Ref<engine::Button>, btn_widget, btn_reply, btn_comment, btn_additional))

public:
    CommentAction callback, callbackAdditional;  // open its menu, and its replies
    ThreadRef current;

    void Refresh(const ThreadRef& comment);
    void RefreshAdditional(int number) override;
    void Adapt(float height) override;
    void TriggerAttribute() override {
        if (comment) TellAttitude(comment->bookID, 0);
    }
    void OnClickComment();

protected:
    void OnCreate() override;
};

// The comment above its replies.
class ItemCommentSelf : public ItemCommentBase {
    CLASS_TYPE(ItemCommentSelf)

public:
    ThreadRef current;

    void Refresh(const ThreadRef& comment) { ItemCommentBase::Refresh(current = comment); }
    void Adapt(float height) override;
};

// A reply.
class ItemCommentAdditional : public ItemCommentVoted {
    CLASS_TYPE(ItemCommentAdditional)
    CLASS_FIELDS((engine::Ref<engine::Button>, btn_comment), (engine::Ref<engine::SceneObject>, obj_line))

public:
    core::Delegate<void(const ReplyRef& reply)> callback;  // opens its menu
    ThreadRef main;
    ReplyRef current;

    void Refresh(const ThreadRef& main, const ReplyRef& reply);
    void RefreshComment(const std::string& content) override;
    void Adapt(float height) override;
    void TriggerAttribute() override {
        if (comment && main) TellAttitude(main->bookID, main->ID);
    }

protected:
    void OnCreate() override;
    std::string Votes(int number) const override { return std::to_string(number); }
};

// One of the reader's own, with its book.
class ItemCommentBook : public ItemCommentBase {
    CLASS_TYPE(ItemCommentBook)
    CLASS_FIELDS((engine::Ref<ItemBook>, item_book), (engine::Ref<engine::Button>, btn_additional, btn_more))

public:
    ThreadRef current;

    void Refresh(const ThreadRef& comment);
    void Adapt(float height) override;
    void OnClickAdditional();

protected:
    void OnCreate() override;
};

// A comment or a reply that the reader liked.
class ItemCommentLike : public ItemCommentVoted {
    CLASS_TYPE(ItemCommentLike)

public:
    void Adapt(float height) override;
    void TriggerAttribute() override {
        if (comment) TellAttitude(comment->bookID, comment->deputyID);
    }
};

// Above, somebody's answer or like; below, what the reader had written and on which book.
class ItemCommentInteraction : public ItemCommentBase {
    CLASS_TYPE(ItemCommentInteraction)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_book, txt_reply), (engine::Ref<engine::SceneObject>, go_laud),
                 (engine::Ref<engine::RectTransform>, bottom),
                 (engine::Ref<engine::Button>, btn_reply, btn_editor, btn_additional))

public:
    float HEIGHT_BASE = 180, HEIGHT_COMMENT = 145, HEIGHT_LIKE = 90, HEIGHT_BOOK = 60;
    CommentAction onAdditional, onEditor;
    InteractionRef current;
    float height = 0;

    void Refresh(const InteractionRef& record);
    void RefreshReply(CommentKind kind, const std::string& reply, const std::string& content);
    void RefreshBook(const std::string& bookID);
    void RefreshComment(const std::string& content) override;
    void Adapt(float height) override;
    void OnClickReply();

protected:
    void OnCreate() override;
};
