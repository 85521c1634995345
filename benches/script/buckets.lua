local names = {"moth", "bell", "ferry", "tide", "lamp", "glue", "clock"}
local byName, byNumber = {}, {}
local n = 1000
for i = 1, 7 do byName[names[i]] = 0 end
for i = 0, 999 do byNumber[i] = 0 end
for i = 1, 4000000 do
    local name = names[i % #names + 1]
    byName[name] = byName[name] + 1
    local key = i % n
    byNumber[key] = byNumber[key] + 2
end
print(byName["tide"], byNumber[7])
