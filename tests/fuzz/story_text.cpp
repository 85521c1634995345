// Any lines, through both parsers of story text; what the first has read is changed, written back and read again.

#include <cstdint>

#include "story/data/chapter/ZelDataManager.h"
#include "story/data/text/StoryLine.h"
#include "story/data/text/ZelDataNode.h"
#include "story/forscripts/IstCompiler.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::vector<std::string> lines = StoryLine::Pieces({reinterpret_cast<const char*>(data), size}, '\n');
    IstCompiler().CompileLines(lines);

    ZelDataManager::frontCharacterName = ZelDataManager::frontCharacterFace = "";
    ZelDataManager::CompileLines(lines);
    ZelDataManager::SortNode();
    std::vector<std::string> written;
    for (const auto& [key, node] : ZelDataManager::data->tdataDict) {
        ZelDataManager::GetTNextNode(*node);
        ZelDataManager::GetTFrontNodeByType(*node, ZelType::Narrative);
        if (node->line % 4 == 3) node->SetIsExec(false);
        written.push_back(node->line % 2 ? node->text() : node->GetWriteText());
    }
    ZelDataManager::CompileLines(written);
    return 0;
}
