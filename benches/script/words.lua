local words = {}
for i = 0, 1999 do words[#words + 1] = "word" .. i * 7919 end
local text = {}
local seed = 42
for i = 1, 50000 do
    seed = (seed * 75 + 74) % 65537
    text[#text + 1] = words[seed % 2000 + 1]
end
local counts = {}
for round = 1, 150 do
    for i = 1, 50000 do
        local word = text[i]
        local old = counts[word]
        if old == nil then counts[word] = 1 else counts[word] = old + 1 end
    end
end
print(counts["word0"], counts["word7919"])
