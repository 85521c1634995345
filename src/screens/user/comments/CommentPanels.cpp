// The controllers of the comment screens, and the situations in which they are checked and pictured.

#include "screens/user/OpenAnew.h"
#include "screens/user/comments/SparePages.h"
#include "screens/user/comments/UIComment.h"
#include "screens/user/comments/UICommentAdditional.h"
#include "screens/user/comments/UICommentSubmit.h"
#include "screens/user/comments/UIUserComment.h"
#include "services/Screens.h"
#include "services/books/BookLogic.h"
#include "services/comments/BookComment.h"
#include "ui/Panels.h"
#include "ui/Situations.h"

namespace UI {

// Registers the controllers under their panel ids and fills the hooks in Screens, through which
// other code can open comment screens without including their headers.
void AddCommentPanels(PanelTable& table) {
    table.Add<CtrlComment>(EUIPanel::UIComment);
    table.Add<CtrlCommentAdditional>(EUIPanel::UICommentAdditional);
    table.Add<CtrlCommentSubmit>(EUIPanel::UICommentSubmit);
    table.Add<CtrlUserComment>(EUIPanel::UIUserComment);
    table.Add<CtrlUserCollect>(EUIPanel::UIUserCollect);
    table.Add<CtrlUserGiveLike>(EUIPanel::UIUserGiveLike);

    Screens::showThread = &CtrlCommentAdditional::OpenWith;
    Screens::showComments = [](const BookRef& book) {
        // The book is captured by reference and copied into the controller, so the lambda is valid
        // just for the duration of this call.
        UIManager::instance->Open<CtrlComment>([&](CtrlComment& screen) { screen.book = book; });
    };
    Screens::showOwnComments = [](int tab) {
        // The tab goes into the controller's index, the same field that ShowOwnTab sets for the
        // samples.
        UIManager::instance->Open<CtrlUserComment>([&](CtrlUserComment& screen) { screen.index = tab; });
    };
}

namespace {

// One invented comment. The field answers names whom it replies to and is empty unless given, so
// it has to stay last for the shorter entries to work.
struct SampleComment {
    const char *name, *head, *book, *text;
    int likes, replies;
    const char* answers = "";
};

// The position decides the id: StoreSamples numbers them from 1, and ShowSampleThread makes the
// first one the parent of the rest.
constexpr SampleComment kSampleComments[] = {
    {"Odile R.", "w3", "lantern-quarter", "I paid six diamonds to jump on that boat. Worth it.", 1204, 4},
    {"Anders", "m2", "the-23-40-to-norrhaven", "Count the passengers. Every time.", 318, 0},
    {"Samira K.", "w1", "saffron-at-six", "He salts the dessert.", 96, 7, "Anders"},
    {"Jonas", "m4", "orchard-of-small-bells", "I read this on the night bus and missed my stop.", 54, 0},
};

// As the server would send them, into a store that holds nothing else.
template <class Keep>
void StoreSamples(Keep keep) {
    // The store is the one the app itself uses, so showing a sample replaces the comments loaded
    // there.
    BookComment& store = *BookLogic::Instance->bookComment;
    store.Reset({CommentColumn::Hot, CommentColumn::New, CommentColumn::Dynamic, CommentColumn::Like,
                 CommentColumn::Interaction});
    for (int column = 0; column < BookComment::Capacity; ++column) store.StepUpdate(column, 2, 1);
    for (int id = 1; const SampleComment& each : kSampleComments) {
        // The caller's keep decides where the row goes, so one set of samples serves all the
        // lists. The boosts are derived by integer division: 1204 likes give 13, 54 give 0. The
        // attitude is 1 for the first sample alone, and createTime falls as the id rises, so the
        // samples run from newest to oldest.
        keep(store, core::Json::Object({{"id", id},
                                        {"userId", each.name},
                                        {"nickName", each.name},
                                        {"avatarUrl", each.head},
                                        {"bookId", each.book},
                                        {"commentText", each.text},
                                        {"likesCnt", each.likes},
                                        {"boosCnt", each.likes / 90},
                                        {"cmntCnt", each.replies},
                                        {"beCmntdNickName", each.answers},
                                        {"attitude", id == 1 ? 1 : 0},
                                        {"createTime", std::int64_t{1'798'324'800'000} - id * 14'460'000}}));
        ++id;
    }
}

// Puts all samples into the one given column; the reset in StoreSamples leaves the others empty.
void StoreSampleColumn(CommentColumn column) {
    StoreSamples([column](BookComment& store, const core::Json& row) {
        store.AddOrReplace(static_cast<int>(column), std::make_shared<CommentInformation>(row), -1);
    });
}

// Store and book are set before the screen opens, so that it finds both when it first refreshes.
// The controller is used unchecked and has to exist by then.
void ShowSampleComments(CommentColumn filled) {
    StoreSampleColumn(filled);
    UIManager::instance->GetController<CtrlComment>()->book = BookLogic::Instance->Get("lantern-quarter");
    OpenAnew(EUIPanel::UIComment);
}

void ShowSampleThread() {
    StoreSamples([](BookComment& store, const core::Json& row) {
        // On the first pass the store is empty, so sample 1 becomes the comment itself. From then
        // on Find(1) succeeds, and samples 2 to 4 are added as replies to it.
        if (!store.Find(1)) return store.AddOrReplace(-1, std::make_shared<CommentInformation>(row), -1);
        store.AddOrReplaceAdditional(1, std::make_shared<CommentInformationAdditional>(row), -1);
        store.StepUpdateAdditional(1, 1, 1);
    });
    CtrlCommentAdditional::OpenWith("lantern-quarter", 1);
}

void ShowSampleEditor() {
    const auto submitter = std::make_shared<Submitter>("lantern-quarter", 1);
    submitter->reply = "Samira K.";
    // An editor left open from before is removed first, so that it opens with this submitter.
    UIManager::instance->RemovePanel(EUIPanel::UICommentSubmit);
    CtrlCommentSubmit::OpenWith(submitter);
}

// The tab is chosen on the controller before the screen is opened anew, as OpenAnew itself takes
// just the panel.
void ShowOwnTab(int index) {
    UIManager::instance->GetController<CtrlUserComment>()->index = index;
    OpenAnew(EUIPanel::UIUserComment);
}

void ShowSampleLikes() {
    StoreSamples([](BookComment& store, core::Json row) {
        // The row comes by value because it is changed here. StoreSamples gives attitude 1 to the
        // first sample alone, and the liked list leaves out records whose attitude is not Laud.
        store.AddOrReplaceLike(std::make_shared<CommentInformation>(row.Set("attitude", 1)));
    });
    ShowOwnTab(1);
}

void ShowSampleInteractions() {
    StoreSamples([](BookComment& store, core::Json row) {
        // The remainder alternates the two types: ids 1 and 3 get 1, ids 2 and 4 get 0. The
        // parent's text is the same for all four.
        row.Set("interactionType", row.GetInt("id") % 2).Set("parentCommentText", "I trusted the ferryman.");
        store.AddOrReplaceInteraction(std::make_shared<CommentInformationInteraction>(row));
    });
    OpenAnew(EUIPanel::UICommentInteraction);
}

// Pairs a name with a function that fills the store where needed and opens the screen. Building
// the table runs none of them. For "comments-none" the samples go into the New column, which
// leaves the Hot one empty.
const Situations kCommentSituations = {
    {"comments", [] { ShowSampleComments(CommentColumn::Hot); }},
    {"comments-none", [] { ShowSampleComments(CommentColumn::New); }},
    {"replies",
     [] {
         // Removes a thread still open from an earlier picture before the store beneath it is
         // reset.
         UIManager::instance->RemovePanel(EUIPanel::UICommentAdditional);
         ShowSampleThread();
     }},
    {"comment-editor", ShowSampleEditor},
    {"own-comments",
     [] {
         // Comes before the tab is opened, since tab 0 is to show the samples of this column.
         StoreSampleColumn(CommentColumn::Dynamic);
         ShowOwnTab(0);
     }},
    {"liked-comments", ShowSampleLikes},
    {"interactions", ShowSampleInteractions},
    {"spare-favourites", [] { OpenAnew(EUIPanel::UIUserCollect); }},
    {"spare-likes", [] { OpenAnew(EUIPanel::UIUserGiveLike); }},
};

}  // namespace
}  // namespace UI
