// Any bytes, as a chapter's file and as its text: the reader takes them or says why not, and every node can be asked
// for all that it has.

#include <cstdint>

#include "story/data/chapter/ChapterFile.h"
#include "story/data/chapter/ZelDataManager.h"

namespace {

// Its caller is told when a number is none, and so on.
template <class Step>
void MayThrow(Step step) {
    try {
        step();
    } catch (const std::runtime_error&) {
    }
}

void AskForAll(ZelJDNode& node) {
    node.ParseJson();
    if (node.preCode()) node.codeList.push_back(node.preCode());
    for (const SCodeRef& each : node.codeList)
        for (int i = -1; i < 4; ++i) each->GetParam(i);
    for (const std::string& key : node.branchOptions()) ZelDataManager::GetJNodeByKey(key);
    node.GetText(), node.isPayDiamond(), node.imagePath(), node.branchCountTime(), node.isImageBranch();
    MayThrow([&] { node.branchDefaultIndex(); });
    MayThrow([&] { node.deep(); });
    ZelDataManager::GetJFrontNode(node);
    ZelDataManager::data->GetDownloadsByLine(node.line, 2);

    const ZelCommand& command = *node.cmd();
    command.GetCommandStruct<InputVar>(), command.GetParamByIndex(1), command.GetFloatParam("n"),
        command.GetListToString("n");
    // The server hands such objects back as the story's state.
    ZelCharacter().ParseJson(command.m_Param);
    ZelSceneData().ParseJson(command.m_Param);
    MayThrow([&] {
        ZelPhoneStage restored;
        restored.ParseServerJson(node.stage()->ToJson());
        restored.ParseText();
    });
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    std::string text(reinterpret_cast<const char*>(data), size);
    MayThrow([&] { text = ChapterFile::Unpack(text); });
    ZelDataManager::Reset();
    ZelDataManager::ParseJson(text);
    for (const auto& [key, node] : ZelDataManager::data->jdataDict) AskForAll(*node);
    return 0;
}
