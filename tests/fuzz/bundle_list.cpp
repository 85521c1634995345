// Any bytes as a content server's list of bundles, and what the update does with one: it is compared by name, thinned
// out, and written down as the device's own.

#include <cstdint>
#include <cstdlib>

#include "resource/bundles/ResourceXmlData.h"

using Resource::AssetData;
using Resource::ResourceXmlData;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    ResourceXmlData list;
    if (!list.ReadByText({reinterpret_cast<const char*>(data), size})) return 0;
    if (list.giver != ResourceXmlData::Giver::Nobody) std::abort();  // nobody has the key
    for (const auto& each : list.assetDataList()) {
        if (!list.GetAssetDataByName(each->name) || !list.GetAssetDataByKey(each->key)) std::abort();
        each->DependsOn();
    }
    const std::size_t all = list.assetDataList().size();
    const std::size_t gone = list.RemoveIf([](const AssetData& each) { return each.name.size() % 2 != 0; });
    if (gone + list.assetDataList().size() != all) std::abort();

    // An entry whose size is written as nothing is left out the next time; all others stay as they are.
    ResourceXmlData kept, again;
    if (!kept.ReadByText(list.ToText()) || !again.ReadByText(kept.ToText())) std::abort();
    if (kept.ToText() != again.ToText()) std::abort();
    return 0;
}
