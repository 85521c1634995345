local list = {}
local seed = 42
for i = 0, 199999 do
    seed = (seed * 16807) % 2147483647
    list[#list + 1] = seed
end
table.sort(list, function(a, b) return a < b end)
print(list[1], list[100001], list[200000])
