local text = "the lantern quarter"
local list = {}
local sum = 0
for i = 1, 2000000 do
    table.insert(list, text:sub(5, 11))
    sum = sum + text:find("quarter", 1, true) - 1 + table.remove(list):len()
end
print(sum)
