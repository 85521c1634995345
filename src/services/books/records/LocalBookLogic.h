#pragma once

// The books that were opened on this device, by whatever account. The list of downloads names them from here when the
// library no longer has them.

#include "services/books/records/BookInformation.h"

class BookSimpleInformation : public core::Object {
    CLASS_TYPE(BookSimpleInformation)

public:
    std::string ID, name, icon;
    std::int64_t time = 0;  // when it was last opened
};
using BookSimpleRef = std::shared_ptr<BookSimpleInformation>;

class LocalBookLogic : public core::Object {
    CLASS_TYPE(LocalBookLogic)

public:
    static inline const std::string Key = "LocalBooks";  // in the settings
    std::vector<BookSimpleRef> infomation;               // in the order of their first opening

    void Load();  // what cannot be read is an empty list
    void Save() const;
    void Clear();
    void AddOrReplace(const BookRef& book, std::int64_t time);
    BookSimpleRef Get(const std::string& ID) const;
};
