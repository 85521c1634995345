#pragma once

// The player's older messages have a fixed wording. Behind it stands for a writer what is wrong, and at which node:
//
//     core::Log::Warning("没有找到音频文件: {}{}", key, ForWriters("audio/ has no such sound"));
//     // … bell (node 12 of chapter 3: audio/ has no such sound)

#include <string>
#include <string_view>

std::string ForWriters(std::string_view what);

// Nodes are read ahead of the story: while one of these lives, messages name its node and not the current one.
class ReadAhead {
public:
    explicit ReadAhead(const std::string& key);
    ~ReadAhead();
    ReadAhead(const ReadAhead&) = delete;
    ReadAhead& operator=(const ReadAhead&) = delete;

private:
    const std::string* const outer;
};
