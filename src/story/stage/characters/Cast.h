#pragma once

// The book's characters, for names that need not be of one: a contact on the phone, a word in braces in a mail.

#include <string>

#include "story/data/book/BookInfoObject.h"

CharacterDefRef FindInCast(const std::string& name);  // null, and nothing is logged, when the book has none such
std::string NameInCast(const std::string& name);      // as the reader knows them; else the name itself
