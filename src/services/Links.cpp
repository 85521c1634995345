/*
 * Hands pages, the store and mails over to the device. The functions that open something return
 * nothing to their caller; a short notice tells the reader when an address is missing or opening
 * fails.
 */
#include "services/Links.h"

#include "app/Config.h"
#include "app/Platform.h"
#include "engine/platform/Window.h"
#include "net/transport/HttpClient.h"
#include "sdk/DeviceSdk.h"
#include "ui/UIManager.h"

namespace Links {

namespace {
void Tell(const char* key) { UI::UIManager::instance->OpenPanel_Notice(key, UI::NoticeType::Fade); }
}  // namespace

std::string Address(const std::string& page) { return Config::Value("links").GetText(page); }

void Open(const std::string& page, const std::string& given) {
    const std::string address = given.empty() ? Address(page) : given;
    if (address.empty()) return Tell("Notice_NoLink");
    if (!engine::Device::OpenUrl(address)) Tell("Notice_LinkFailed");
}

void OpenStore(bool toRate, const std::string& given) {
    const bool apple = Platform::GetPlatFormPath() == Platform::iOS;
    const bool known = !given.empty() || !Config::Value("store").GetText(apple ? "iosHost" : "androidHost").empty();
    if (!known) return Tell("Notice_NoStore");
    if (!DeviceSdk::instance->OpenAppStrore(given, toRate)) Tell("Notice_LinkFailed");
}

void WriteTo(const std::string& email) {
    if (email.empty()) return Tell("Notice_NoSupport");
    // Copied before the mail program is tried, so the notice about the copied address fits when
    // that fails.
    engine::Device::SetClipboard(email);
    // Each side of the last '@' is escaped by itself, which keeps the separator as it is. Without
    // an '@', substr takes the whole text and nothing is appended.
    const std::size_t at = email.rfind('@');
    std::string to = HttpClient::Escape(email.substr(0, at));
    if (at != email.npos) to += '@' + HttpClient::Escape(email.substr(at + 1));
    if (!engine::Device::OpenMail("mailto:" + to + "?subject=Vorelle")) Tell("Notice_AddressCopied");
}

}  // namespace Links
