local list = {}
for i = 0, 999 do list[#list + 1] = i end
local sum = 0
for round = 1, 15000 do
    for key, value in pairs(list) do sum = sum + value end
end
print(sum)
