#pragma once

// The app's pages outside it. Their addresses stand under "links" and "store" in assets/config.json; where one is empty
// or cannot be opened, a notice tells the reader so.

#include <string>

namespace Links {

std::string Address(const std::string& page);  // "survey", "download", "facebook" …
// `given` is a server's address, which goes before the setting.
void Open(const std::string& page, const std::string& given = {});
void OpenStore(bool toRate, const std::string& given = {});
// Puts the address on the clipboard, for readers without a mail program, and begins a mail to it.
void WriteTo(const std::string& email);

}  // namespace Links
