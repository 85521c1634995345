local list = {}
for i = 0, 999 do list[i] = i end
local sum = 0
for round = 1, 30000 do
    for i = 0, 999 do list[i] = list[i] + 1 end
    sum = sum + list[round % 1000]
end
print(sum)
