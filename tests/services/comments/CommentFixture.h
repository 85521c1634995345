#pragma once

// The app, logged in and on the cover of a book that has comments.

#include "net/account/PlayerLogic.h"
#include "services/books/LibraryFixture.h"
#include "services/comments/BookComment.h"
#include "services/comments/BookCommentCache.h"

class CommentTest : public LibraryTest {
protected:
    void SetUp() override {
        GoHome();
        OpenCover(kBook);
    }

    static ThreadRef Row(int id, const std::string& members = R"("commentText":"")") {
        return std::make_shared<CommentInformation>(core::Json::Parse(fmt::format(R"({{"id":{},{}}})", id, members)));
    }

    // The bodies of all requests of this kind, once the server has them.
    std::vector<core::Json> Sent(int message) {
        Settle();
        std::vector<core::Json> bodies;
        for (const core::Json all = server->Tell(fmt::format("received {}", message));
             const core::Json& each : all.Items())
            bodies.push_back(each["data"]);
        return bodies;
    }

    BookComment& store = *library.bookComment;
    BookCommentCache& likes = *library.bookCommentCache;
    PlayerData& player = *PlayerLogic::playerData;
};
