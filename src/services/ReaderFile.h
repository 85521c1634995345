#pragma once

#include <string>

// A file of the reader who is logged in: their id between these two, below the folder of downloads. Empty when nothing
// is kept, when nobody is logged in, or when the id, which is the server's, is not fit for the name of a file.
std::string ReaderFile(const std::string& before, const std::string& after = {});

// Keeps a file of theirs that cannot be used, with ".broken" at its name.
void PutAside(const std::string& file);
