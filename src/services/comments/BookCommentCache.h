#pragma once

// The comments that the reader liked today, the latest first. They are kept in comment/user_ID.txt, so that the list of
// liked comments has them before the server answers.

#include "services/comments/Comment.h"

class CommentCache : public core::Object {
    CLASS_TYPE(CommentCache)

public:
    std::vector<CommentRef> list;

    void AddOrReplace(const CommentRef& comment);  // one that is there stays as it is
    bool Remove(const CommentRef& comment);
    void Clear() { list.clear(); }
};

class BookCommentCache : public core::Object {
    CLASS_TYPE(BookCommentCache)

public:
    static inline const std::string KEY = "LocalBookCommentKey";  // the setting that holds the file's day of the year

    void Reload();  // after a login
    const std::vector<CommentRef>& List() const { return cache->list; }
    void AddOrReplace(const CommentRef& comment);
    void Remove(const CommentRef& comment);

    // Empty when nothing is kept, or the reader's id is not fit for the name of a file.
    static std::string UserCommentCache();

private:
    void Save() const;

    const std::shared_ptr<CommentCache> cache = std::make_shared<CommentCache>();
    std::string reader;  // whose they are
};
