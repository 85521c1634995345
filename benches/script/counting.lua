local words = { "lantern", "quarter", "rain", "letter", "door", "river", "keeper", "night", "music", "glass", "train", "cat" }
local size = #words
local counts = {}
for i = 0, 4999999 do
    local word = words[i * 7 % size + 1]
    local old = counts[word]
    if old == nil then counts[word] = 1 else counts[word] = old + 1 end
end
print(counts["rain"], counts["cat"])
