local words = { "lantern", "quarter", "rain", "letter", "door", "river", "keeper", "night", "music", "glass", "train", "cat" }
local counts = {}
for round = 1, 1200000 do
    for i = 1, 12 do
        local word = words[i]
        local old = counts[word]
        if old == nil then counts[word] = 1 else counts[word] = old + 1 end
    end
end
print(counts["rain"], counts["cat"])
