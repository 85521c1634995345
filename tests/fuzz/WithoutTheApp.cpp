// All that chapters and story text ask of the rest of the app, so that their fuzzers are built without it.

#include "app/DL.h"
#include "story/data/DataAssetFile.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/download/InstalledHash.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/player/ForWriters.h"
#include "story/player/OpenBook.h"
#include "story/player/ZelGameScriptLogic.h"

core::Json ReadDataAsset(const std::string&, void (*)()) { return {}; }
std::string FormatText(std::string_view format, std::span<const core::Any>) { return std::string(format); }
void DL::LogWarning(const std::string&) {}
void DL::LogError(const std::string&) {}
std::string ForWriters(std::string_view) { return {}; }
session::JournalRef session::NewJournal() { return nullptr; }
ReadAhead::ReadAhead(const std::string&) : outer(nullptr) {}
ReadAhead::~ReadAhead() = default;

std::string ZelResourceManager::GetArtPath(const std::string& characterName) { return characterName; }
std::string ZelResourceManager::GetHash128(const std::string&) { return {}; }
std::string ZelGameScriptLogic::GetVariousValue(const std::string& paramName, bool) { return paramName; }
bool InstalledHash::HasUsableFile(const std::string&) { return true; }
bool InstalledHash::IsOf(const std::string&, const std::string&, const std::string&) { return true; }
void InstalledHash::Forget(const std::string&) {}
std::string ZelGameDownLogic::GetSavePath(DownLoadType, const std::string&) { return {}; }
void ZelGameDownLogic::AddDownloadListByNode(ZelJDNode&) {}
ZelGameDownLogic::OnePass::OnePass() = default;
ZelGameDownLogic::OnePass::~OnePass() = default;

// For the static members that those classes' headers bring with them, and that stay empty here.
void Quelba::Heap::Destroy(Quelba::HeapCell&) {}
const core::Type& Resource::ResourceXmlData::StaticType() { return core::Object::StaticType(); }
