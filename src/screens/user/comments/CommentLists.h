#pragma once

// A column of the comment store as a list that asks for the next page at its end. Only the rows in view exist.

#include "screens/user/comments/CommentRows.h"
#include "ui/UISubView.h"
#include "ui/lists/VirtualRows.h"

// Which page a list asks for by itself because its end is in view. One that was refused waits until the reader pulls.
class NextPage {
public:
    bool IsDue(int page, const VirtualRows& list);
    void Ask(int page) { asked = page; }

private:
    int asked = 1;  // by whoever has opened the list
};

class UICommentContent : public UI::UISubView {
    CLASS_TYPE(UICommentContent)
    CLASS_FIELDS((UI::PrefabAndParent, prefab), (engine::Ref<VirtualRows>, scroll),
                 (engine::Ref<engine::SceneObject>, empty, obj_waiting))

public:
    // --- Set by its screen
    core::Delegate<void(CommentColumn column)> onRequest;
    CommentAction onEditor, onAdditional;  // open a row's menu, and its replies

    CommentColumn column = CommentColumn::Hot;
    bool request = false;   // a page is asked for
    bool complete = false;  // there are no more
    std::vector<engine::Ref<ItemCommentBase>> items;

    void Init() override {}
    void Refresh() override {}
    virtual void Clear();
    void OnScrollEnd();
    void OnClickRetry();
    void OnClickEditor(const CommentRef& comment);
    void OnClickAdditional(const CommentRef& comment) { onAdditional(comment); }

    // A thread's list has these too.
    static void DestroyRows(VirtualRows& scroll, std::vector<engine::Ref<ItemCommentBase>>& rows);

protected:
    void OnCreate() override;
    void ShowRecords(std::vector<CommentRef> all, bool complete);
    virtual void Fill(engine::SceneObject& row, const CommentRef& record) {}

private:
    int Page() const;

    std::vector<CommentRef> records;
    NextPage next;
};

// The comments of a book.
class UICommentNormalList : public UICommentContent {
    CLASS_TYPE(UICommentNormalList)

public:
    void Refresh() override;
    void Refresh(const std::vector<ThreadRef>& all, bool complete) { ShowRecords({all.begin(), all.end()}, complete); }

protected:
    void Fill(engine::SceneObject& row, const CommentRef& record) override;
};

// The reader's own.
class UICommentDynamicList : public UICommentNormalList {
    CLASS_TYPE(UICommentDynamicList)

protected:
    void Fill(engine::SceneObject& row, const CommentRef& record) override;
};

// Those that the reader likes, and has not changed their mind about.
class UICommentDynamicLikeList : public UICommentContent {
    CLASS_TYPE(UICommentDynamicLikeList)

public:
    void Refresh() override;
    void Refresh(const std::vector<ThreadRef>& all, bool complete);

protected:
    void Fill(engine::SceneObject& row, const CommentRef& record) override;
};

class UICommentInteractList : public UICommentContent {
    CLASS_TYPE(UICommentInteractList)

public:
    void Refresh() override;
    void Refresh(const std::vector<InteractionRef>& all, bool complete) {
        ShowRecords({all.begin(), all.end()}, complete);
    }

protected:
    void Fill(engine::SceneObject& row, const CommentRef& record) override;
};
